<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_CN">
<context>
    <name>AddressBookPage</name>
    <message>
        <source>Sending addresses</source>
        <translation>付款地址</translation>
    </message>
    <message>
        <source>Receiving addresses</source>
        <translation>收款地址</translation>
    </message>
    <message>
        <source>Choose the address to send coins to</source>
        <translation>选择要付款的地址</translation>
    </message>
    <message>
        <source>Choose the address to receive coins with</source>
        <translation>选择用于收款的地址</translation>
    </message>
    <message>
        <source>Right-click to edit address or label</source>
        <translation>右键单击以编辑地址或标签</translation>
    </message>
    <message>
        <source>These are your Kova addresses for sending payments. Always check the amount and the receiving address before sending coins.</source>
        <translation>这些是您用于付款的 Kova 地址。付款前请务必核对金额和收款地址。</translation>
    </message>
    <message>
        <source>These are your Kova addresses for receiving payments. It is recommended to use a new receiving address for each transaction.</source>
        <translation>这些是您用于收款的 Kova 地址。建议每笔交易都使用新的收款地址。</translation>
    </message>
    <message>
        <source>&amp;New</source>
        <translation>新建(&amp;N)</translation>
    </message>
    <message>
        <source>Create a new address</source>
        <translation>创建新地址</translation>
    </message>
    <message>
        <source>&amp;Copy</source>
        <translation>复制(&amp;C)</translation>
    </message>
    <message>
        <source>Copy the currently selected address to the system clipboard</source>
        <translation>将选中的地址复制到剪贴板</translation>
    </message>
    <message>
        <source>&amp;Delete</source>
        <translation>删除(&amp;D)</translation>
    </message>
    <message>
        <source>Delete the currently selected address from the list</source>
        <translation>从列表中删除选中的地址</translation>
    </message>
    <message>
        <source>&amp;Export</source>
        <translation>导出(&amp;E)</translation>
    </message>
    <message>
        <source>Export the data in the current tab to a file</source>
        <translation>将当前页的数据导出到文件</translation>
    </message>
    <message>
        <source>C&amp;hoose</source>
        <translation>选择(&amp;H)</translation>
    </message>
    <message>
        <source>C&amp;lose</source>
        <translation>关闭(&amp;L)</translation>
    </message>
    <message>
        <source>&amp;Copy Address</source>
        <translation>复制地址(&amp;C)</translation>
    </message>
    <message>
        <source>Copy &amp;Label</source>
        <translation>复制标签(&amp;L)</translation>
    </message>
    <message>
        <source>&amp;Edit</source>
        <translation>编辑(&amp;E)</translation>
    </message>
    <message>
        <source>Export Address List</source>
        <translation>导出地址列表</translation>
    </message>
    <message>
        <source>Comma separated file (*.csv)</source>
        <translation>逗号分隔文件 (*.csv)</translation>
    </message>
    <message>
        <source>Exporting Failed</source>
        <translation>导出失败</translation>
    </message>
    <message>
        <source>There was an error trying to save the address list to %1. Please try again.</source>
        <translation>将地址列表保存到 %1 时出错，请重试。</translation>
    </message>
    <message>
        <source>Exporting Successful</source>
        <translation>导出成功</translation>
    </message>
    <message>
        <source>The address list was successfully saved to %1.</source>
        <translation>地址列表已保存到 %1。</translation>
    </message>
    <message>
        <source>Delete address</source>
        <translation>删除地址</translation>
    </message>
    <message>
        <source>Delete %1 from the address book? The history then shows the address alone.</source>
        <translation>要从地址簿中删除 %1 吗？此后历史记录中只显示地址。</translation>
    </message>
    <message>
        <source>Delete</source>
        <translation>删除</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
</context>
<context>
    <name>AddressTableModel</name>
    <message>
        <source>(no label)</source>
        <translation>(无标签)</translation>
    </message>
    <message>
        <source>Label</source>
        <translation>标签</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>地址</translation>
    </message>
    <message>
        <source>Address book</source>
        <translation>地址簿</translation>
    </message>
    <message>
        <source>The change could not be written to the wallet file.</source>
        <translation>无法将更改写入钱包文件。</translation>
    </message>
    <message>
        <source>watch-only</source>
        <translation>观察地址</translation>
    </message>
    <message>
        <source>This wallet only watches the address. Whoever has its key gets what is paid there.</source>
        <translation>此钱包只观察该地址。付到该地址的款项归持有其私钥的人所有。</translation>
    </message>
</context>
<context>
    <name>ApplicationsRegistry</name>
    <message>
        <source>Maximum %1 characters ,URL start with http://</source>
        <translation>最多 %1 字节，以 http:// 或 https:// 开头</translation>
    </message>
    <message>
        <source>* Application Use Reference </source>
        <translation>* 应用使用参考：</translation>
    </message>
    <message>
        <source>Application registry</source>
        <translation>应用注册</translation>
    </message>
    <message>
        <source>Company</source>
        <translation>企业</translation>
    </message>
    <message>
        <source>Personal</source>
        <translation>个人</translation>
    </message>
    <message>
        <source>Detect exist</source>
        <translation>检查是否存在</translation>
    </message>
    <message>
        <source>Register</source>
        <translation>注册</translation>
    </message>
    <message>
        <source>Application Name:</source>
        <translation>应用名称：</translation>
    </message>
    <message>
        <source>Developer Type:</source>
        <translation>开发者类型：</translation>
    </message>
    <message>
        <source>Personal Name:</source>
        <translation>个人姓名：</translation>
    </message>
    <message>
        <source>Company Name:</source>
        <translation>企业名称：</translation>
    </message>
    <message>
        <source>Official URL:</source>
        <translation>官方网址：</translation>
    </message>
    <message>
        <source>Application Logo URL:</source>
        <translation>应用图标网址：</translation>
    </message>
    <message>
        <source>Application Cover URL:</source>
        <translation>应用封面网址：</translation>
    </message>
    <message>
        <source>Application Description:</source>
        <translation>应用描述：</translation>
    </message>
    <message>
        <source>Application name is available!</source>
        <translation>应用名称可用！</translation>
    </message>
    <message>
        <source>Register application failed, please check your wallet and try again later!</source>
        <translation>注册应用失败，请检查钱包后重试！</translation>
    </message>
    <message>
        <source>Application name input too long</source>
        <translation>应用名称过长</translation>
    </message>
    <message>
        <source>Application name is internal reserved words, not allowed to use</source>
        <translation>应用名称是系统保留字，不能使用</translation>
    </message>
    <message>
        <source>Application name existed!</source>
        <translation>应用名称已存在！</translation>
    </message>
    <message>
        <source>Company name input too long</source>
        <translation>开发者名称过长。</translation>
    </message>
    <message>
        <source>Company name is internal reserved words, not allowed to use</source>
        <translation>企业名称是系统保留字，不能使用</translation>
    </message>
    <message>
        <source>Personal name is internal reserved words, not allowed to use</source>
        <translation>个人姓名是系统保留字，不能使用</translation>
    </message>
    <message>
        <source>Official URL input too long</source>
        <translation>官方网址过长</translation>
    </message>
    <message>
        <source>Official URL is internal reserved words, not allowed to use</source>
        <translation>官方网址是系统保留字，不能使用</translation>
    </message>
    <message>
        <source>Application logo URL input too long</source>
        <translation>应用图标网址过长</translation>
    </message>
    <message>
        <source>Application logo URL is internal reserved words, not allowed to use</source>
        <translation>应用图标网址是系统保留字，不能使用</translation>
    </message>
    <message>
        <source>Application cover URL input too long</source>
        <translation>应用封面网址过长</translation>
    </message>
    <message>
        <source>Application cover URL is internal reserved words, not allowed to use</source>
        <translation>应用封面网址是系统保留字，不能使用</translation>
    </message>
    <message>
        <source>Application description input too long</source>
        <translation>应用描述过长</translation>
    </message>
    <message>
        <source>Application ID existed!</source>
        <translation>应用 ID 已存在！</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled!</source>
        <translation>点对点功能缺失或已禁用！</translation>
    </message>
    <message>
        <source>Insufficient kova funds,register applications need to consume %1</source>
        <translation>KOVA 余额不足，注册应用需要消耗 %1</translation>
    </message>
    <message>
        <source>Application: %1

The coins are gone for good, and everybody can read the entry for ever.</source>
        <translation>应用：%1

这些币将永久消失，而且任何人永远都能读到这条记录。</translation>
    </message>
    <message>
        <source>A URL begins with http:// or https:// and the name of a site.</source>
        <translation>网址须以 http:// 或 https:// 开头，后接网站名称。</translation>
    </message>
    <message>
        <source>Register applications need to consume %1, are you sure to register?</source>
        <translation>注册应用需要消耗 %1，确定要注册吗？</translation>
    </message>
</context>
<context>
    <name>AskPassphraseDialog</name>
    <message>
        <source>Serves to disable the trivial sendmoney when OS account compromised. Provides no real security.</source>
        <translation>用于在系统账户被入侵时阻止简单的转账操作，不提供真正的安全保障。</translation>
    </message>
    <message>
        <source>Only for mixing via Mixwell</source>
        <translation>仅用于混维混币</translation>
    </message>
    <message>
        <source>Enter passphrase</source>
        <translation>输入密码</translation>
    </message>
    <message>
        <source>New passphrase</source>
        <translation>新密码</translation>
    </message>
    <message>
        <source>Repeat new passphrase</source>
        <translation>重复新密码</translation>
    </message>
    <message>
        <source>Encrypt wallet</source>
        <translation>加密钱包</translation>
    </message>
    <message>
        <source>Enter the new passphrase to the wallet.&lt;br/&gt;Suggest use a passphrase of &lt;b&gt;ten or more random characters&lt;/b&gt;, or &lt;b&gt;eight or more words&lt;/b&gt;.</source>
        <translation>请输入钱包的新密码。&lt;br/&gt;建议使用&lt;b&gt;十个以上的随机字符&lt;/b&gt;，或&lt;b&gt;八个以上的单词&lt;/b&gt;。</translation>
    </message>
    <message>
        <source>Unlock wallet</source>
        <translation>解锁钱包</translation>
    </message>
    <message>
        <source>This operation needs your wallet passphrase to unlock the wallet.</source>
        <translation>此操作需要钱包密码来解锁钱包。</translation>
    </message>
    <message>
        <source>Change passphrase</source>
        <translation>修改密码</translation>
    </message>
    <message>
        <source>Enter the old passphrase and new passphrase to the wallet.</source>
        <translation>请输入钱包的旧密码和新密码。</translation>
    </message>
    <message>
        <source>Decrypt wallet</source>
        <translation>解密钱包</translation>
    </message>
    <message>
        <source>This operation needs your wallet passphrase to decrypt the wallet.</source>
        <translation>此操作需要钱包密码来解密钱包。</translation>
    </message>
    <message>
        <source>Wallet unlock failed</source>
        <translation>钱包解锁失败</translation>
    </message>
    <message>
        <source>Wallet decryption failed</source>
        <translation>钱包解密失败</translation>
    </message>
    <message>
        <source>Warning: If you encrypt your wallet and lose your passphrase, you will &lt;b&gt;LOSE ALL OF YOUR KOVA&lt;/b&gt;!</source>
        <translation>警告：如果加密钱包后丢失密码，您将&lt;b&gt;失去所有的 KOVA&lt;/b&gt;！</translation>
    </message>
    <message>
        <source>Are you sure you wish to encrypt your wallet?</source>
        <translation>确定要加密钱包吗？</translation>
    </message>
    <message>
        <source>Confirm wallet encryption</source>
        <translation>确认加密钱包</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>Wallet encryption failed</source>
        <translation>钱包加密失败</translation>
    </message>
    <message>
        <source>Wallet encryption failed due to an internal error. Your wallet was not encrypted.</source>
        <translation>内部错误导致钱包加密失败。您的钱包未被加密。</translation>
    </message>
    <message>
        <source>Encrypting the wallet, this may take a few minutes to complete, please be patient.</source>
        <translation>正在加密钱包，可能需要几分钟，请耐心等待。</translation>
    </message>
    <message>
        <source>Kova Core will close now to finish the encryption process. Remember that encrypting your wallet cannot fully protect your kovas from being stolen by malware infecting your computer.</source>
        <translation>Kova Core 即将关闭以完成加密。请记住，加密钱包并不能完全防止电脑中的恶意软件盗取您的 KOVA。</translation>
    </message>
    <message>
        <source>IMPORTANT: Any previous backups you have made of your wallet file should be replaced with the newly generated, encrypted wallet file.</source>
        <translation>重要：请用新生成的加密钱包文件替换以前的所有钱包备份。</translation>
    </message>
    <message>
        <source>Wallet encrypted</source>
        <translation>钱包已加密</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
    <message>
        <source>The supplied passphrases do not match.</source>
        <translation>两次输入的密码不一致。</translation>
    </message>
    <message>
        <source>The passphrase entered for the wallet decryption was incorrect.</source>
        <translation>用于解密钱包的密码不正确。</translation>
    </message>
    <message>
        <source>Warning: The Caps Lock key is on!</source>
        <translation>警告：大写锁定已开启！</translation>
    </message>
    <message>
        <source>The new passphrase has a line break in its middle, which nobody could type.</source>
        <translation>新密码中间有换行符，没有人能键入它。</translation>
    </message>
    <message>
        <source>Wallet passphrase was successfully changed. Backups that were made before still open with the old one.</source>
        <translation>钱包密码更改成功。此前的备份仍用旧密码打开。</translation>
    </message>
    <message>
        <source>Old passphrase</source>
        <translation>旧密码</translation>
    </message>
    <message>
        <source>Passphrase changed</source>
        <translation>密码已更改</translation>
    </message>
    <message>
        <source>The old passphrase was incorrect.</source>
        <translation>旧密码不正确。</translation>
    </message>
    <message>
        <source>Passphrase change failed</source>
        <translation>更改密码失败</translation>
    </message>
    <message>
        <source>With -keepass, &quot;keepass&quot; stands for the passphrase in KeePass. Choose another new passphrase: it is stored there.</source>
        <translation>使用 -keepass 时，&quot;keepass&quot; 代表 KeePass 中的密码。请另选一个新密码，它将保存在那里。</translation>
    </message>
    <message>
        <source>The accent is lost: your input method takes none in this field. Paste the passphrase, or choose one without accents.</source>
        <translation>重音符号丢失了：您的输入法在此栏中不接受重音符号。请粘贴密码，或选用不带重音符号的密码。</translation>
    </message>
</context>
<context>
    <name>AssetSelector</name>
    <message>
        <source>Please select asset</source>
        <translation>请选择资产</translation>
    </message>
    <message>
        <source>Invalid asset name</source>
        <translation>无效的资产名称</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
</context>
<context>
    <name>AssetText</name>
    <message>
        <source>asset</source>
        <translation>资产</translation>
    </message>
</context>
<context>
    <name>AssetsDistribute</name>
    <message>
        <source>Assets distribute</source>
        <translation>资产发行</translation>
    </message>
    <message>
        <source>First Distribute</source>
        <translation>首次发行</translation>
    </message>
    <message>
        <source>Additional distribution</source>
        <translation>追加发行</translation>
    </message>
    <message>
        <source>For example: Gold,Maximum %1 characters</source>
        <translation>例如：黄金 (6 字节)，最多 %1 字节</translation>
    </message>
    <message>
        <source>Detect Exist</source>
        <translation>检查是否存在</translation>
    </message>
    <message>
        <source>Maximum %1 characters </source>
        <translation>最多 %1 字节 (每个汉字占 3 字节)</translation>
    </message>
    <message>
        <source>For example: gram, the maximum %1 characters</source>
        <translation>例如：克 (3 字节)，最多 %1 字节</translation>
    </message>
    <message>
        <source>Can not exceed the total assets</source>
        <translation>不能超过资产总量</translation>
    </message>
    <message>
        <source>Decimals %1 to %2,for example:8 represent negative 8 times 10</source>
        <translation>%1 至 %2 位小数，例如 8 表示 10 的负 8 次方</translation>
    </message>
    <message>
        <source>Destroyed</source>
        <translation>可销毁</translation>
    </message>
    <message>
        <source>Distribute Candy</source>
        <translation>发放糖果</translation>
    </message>
    <message>
        <source>Distribute</source>
        <translation>发行</translation>
    </message>
    <message>
        <source>Distribute Type:</source>
        <translation>发行类型：</translation>
    </message>
    <message>
        <source>Asset Name:</source>
        <translation>资产名称：</translation>
    </message>
    <message>
        <source>Assets For Short:</source>
        <translation>资产简称：</translation>
    </message>
    <message>
        <source>Assets Unit:</source>
        <translation>资产单位：</translation>
    </message>
    <message>
        <source>First Distribute Count:</source>
        <translation>首次发行量：</translation>
    </message>
    <message>
        <source>Decimal:</source>
        <translation>小数位数：</translation>
    </message>
    <message>
        <source>Assets Description:</source>
        <translation>资产描述：</translation>
    </message>
    <message>
        <source>Comments:</source>
        <translation>备注：</translation>
    </message>
    <message>
        <source>Candy Expire Time:</source>
        <translation>糖果有效期：</translation>
    </message>
    <message>
        <source>Asset Candy Ratio:</source>
        <translation>糖果比例：</translation>
    </message>
    <message>
        <source>Total Assets:</source>
        <translation>资产总量：</translation>
    </message>
    <message>
        <source>Add Total Assets:</source>
        <translation>追加数量：</translation>
    </message>
    <message>
        <source>Between %1 ~ %2</source>
        <translation>介于 %1 ~ %2</translation>
    </message>
    <message>
        <source>Current can add:%1</source>
        <translation>当前可追加：%1</translation>
    </message>
    <message>
        <source>Assets name existed!</source>
        <translation>资产名称已存在！</translation>
    </message>
    <message>
        <source>Assets name is available.</source>
        <translation>资产名称可用。</translation>
    </message>
    <message>
        <source>Issue asset failed, please check your wallet and try again later!</source>
        <translation>发行资产失败，请检查钱包后重试！</translation>
    </message>
    <message>
        <source>Add-issue asset failed, please check your wallet and try again later!</source>
        <translation>追加发行失败，请检查钱包后重试！</translation>
    </message>
    <message>
        <source>Amount out of range</source>
        <translation>数量超出范围</translation>
    </message>
    <message>
        <source>The input amount is not matched decimal</source>
        <translation>输入的数量与小数位数不符</translation>
    </message>
    <message>
        <source>Total amount of decimal no more than 19</source>
        <translation>总量连同小数不能超过 19 位</translation>
    </message>
    <message>
        <source>Asset name is internal reserved words, not allowed to use</source>
        <translation>资产名称是系统保留字，不能使用</translation>
    </message>
    <message>
        <source>Asset name input too long</source>
        <translation>资产名称过长</translation>
    </message>
    <message>
        <source>Existent asset name</source>
        <translation>资产名称已存在</translation>
    </message>
    <message>
        <source>Asset short name is internal reserved words, not allowed to use</source>
        <translation>资产简称是系统保留字，不能使用</translation>
    </message>
    <message>
        <source>Asset abbreviation input too long</source>
        <translation>资产简称过长</translation>
    </message>
    <message>
        <source>Existent asset short name</source>
        <translation>资产简称已存在</translation>
    </message>
    <message>
        <source>Asset description input too long</source>
        <translation>资产描述过长</translation>
    </message>
    <message>
        <source>Asset unit is internal reserved words, not allowed to use</source>
        <translation>资产单位是系统保留字，不能使用</translation>
    </message>
    <message>
        <source>Asset units input too long</source>
        <translation>资产单位过长</translation>
    </message>
    <message>
        <source>Invalid asset total amount</source>
        <translation>资产总量至少为 100</translation>
    </message>
    <message>
        <source>Invalid first issue amount</source>
        <translation>无效的首次发行量</translation>
    </message>
    <message>
        <source>First issue amount exceed total amount</source>
        <translation>首次发行量超过总量</translation>
    </message>
    <message>
        <source>Invalid asset decimals</source>
        <translation>无效的小数位数</translation>
    </message>
    <message>
        <source>Candy amount exceed first issue amount</source>
        <translation>糖果数量超过首次发行量</translation>
    </message>
    <message>
        <source>Remark input too long</source>
        <translation>备注过长</translation>
    </message>
    <message>
        <source>Invalid first actual amount (min: 100)</source>
        <translation>无效的首次实际发行量 (最少 100)</translation>
    </message>
    <message>
        <source>Existent asset</source>
        <translation>资产已存在</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled</source>
        <translation>点对点功能缺失或已禁用</translation>
    </message>
    <message>
        <source>Insufficient kova funds,distribute the assets need to consume %1</source>
        <translation>KOVA 余额不足，发行资产需要消耗 %1</translation>
    </message>
    <message>
        <source>Put candy max %1 times,current can put %2 times.</source>
        <translation>糖果最多可发放 %1 次，当前还可发放 %2 次。</translation>
    </message>
    <message>
        <source>The total amount of add assets cannot be 0</source>
        <translation>追加数量不能为 0</translation>
    </message>
    <message>
        <source>All the assets have been distributed, and they should not be added</source>
        <translation>该资产已全部发行，不能再追加</translation>
    </message>
    <message>
        <source>Current Available:%1,asset can not be added</source>
        <translation>当前可用：%1，无法追加该资产</translation>
    </message>
    <message>
        <source>Please select asset name</source>
        <translation>请选择资产名称</translation>
    </message>
    <message>
        <source>Insufficient kova funds,add distribute the assets need to consume %1</source>
        <translation>KOVA 余额不足，追加发行需要消耗 %1</translation>
    </message>
    <message>
        <source>Please transfer at least 0.01 KOVA to address(%1).</source>
        <translation>请向地址 (%1) 转入至少 0.01 KOVA。</translation>
    </message>
    <message>
        <source>you are going to add:%1,are you sure you wish to add distribute?</source>
        <translation>即将追加：%1，确定要追加发行吗？</translation>
    </message>
    <message>
        <source>%1 are given away as candy.</source>
        <translation>其中 %1 将作为糖果送出。</translation>
    </message>
    <message>
        <source>Asset: %1
Total: %2
Issued now: %3

The coins are gone for good, and the asset&apos;s name, total and decimals can never be changed.</source>
        <translation>资产：%1
总量：%2
首次发行：%3

这些币将永久消失，资产的名称、总量和小数位数永远不能更改。</translation>
    </message>
    <message>
        <source>Asset: %1

An addition cannot be taken back.</source>
        <translation>资产：%1

追加发行后无法撤回。</translation>
    </message>
    <message>
        <source>Whoever holds units of the asset can later destroy them for good.</source>
        <translation>持有该资产的人以后可以永久销毁所持的单位。</translation>
    </message>
    <message>
        <source>Distribute assets need to consume %1, are you sure to distribute?</source>
        <translation>发行资产需要消耗 %1，确定要发行吗？</translation>
    </message>
    <message numerus="yes">
        <source>The candy can be claimed for %n month(s). It cannot be taken back, not even what nobody claims.</source>
        <translation>
            <numerusform>糖果可在 %n 个月内领取。发放后无法收回，没有人领取的部分也一样。</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>BanTableModel</name>
    <message>
        <source>IP/Netmask</source>
        <translation>IP/子网掩码</translation>
    </message>
    <message>
        <source>Banned Until</source>
        <translation>禁止至</translation>
    </message>
</context>
<context>
    <name>CandyPage</name>
    <message>
        <source>Put Candy</source>
        <translation>发放糖果</translation>
    </message>
    <message>
        <source>Get Candy</source>
        <translation>领取糖果</translation>
    </message>
    <message>
        <source>Get History</source>
        <translation>领取记录</translation>
    </message>
    <message>
        <source>Release time</source>
        <translation>发放时间</translation>
    </message>
    <message>
        <source>Assets name</source>
        <translation>资产名称</translation>
    </message>
    <message>
        <source>Total candies</source>
        <translation>糖果总量</translation>
    </message>
    <message>
        <source>Expire time</source>
        <translation>有效期 (月)</translation>
    </message>
    <message>
        <source>Operate</source>
        <translation>操作</translation>
    </message>
    <message>
        <source>First</source>
        <translation>首页</translation>
    </message>
    <message>
        <source>Previous</source>
        <translation>上一页</translation>
    </message>
    <message>
        <source>Next</source>
        <translation>下一页</translation>
    </message>
    <message>
        <source>Last</source>
        <translation>末页</translation>
    </message>
    <message>
        <source>Skip</source>
        <translation>跳转</translation>
    </message>
    <message>
        <source>Total %1</source>
        <translation>共 %1 页</translation>
    </message>
    <message>
        <source>Get</source>
        <translation>领取</translation>
    </message>
    <message>
        <source>Getting candy, please wait.</source>
        <translation>正在领取糖果，请稍候。</translation>
    </message>
    <message>
        <source>Non-existent asset id</source>
        <translation>资产 ID 不存在</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled</source>
        <translation>点对点功能缺失或已禁用</translation>
    </message>
    <message>
        <source>Invalid candy amount</source>
        <translation>无效的糖果数量</translation>
    </message>
    <message>
        <source>Get candy transaction height fail</source>
        <translation>无法获取糖果交易的高度</translation>
    </message>
    <message>
        <source>Candy expired</source>
        <translation>糖果已过期</translation>
    </message>
    <message>
        <source>get all address kova amount failed</source>
        <translation>无法获取各地址的 KOVA 数量</translation>
    </message>
    <message>
        <source>get total kova amount failed</source>
        <translation>无法获取 KOVA 总量</translation>
    </message>
    <message>
        <source>Get candy need wait about %1 minutes</source>
        <translation>还需等待约 %1 分钟才能领取糖果</translation>
    </message>
    <message>
        <source>Get candy need wait about %1 hours</source>
        <translation>还需等待约 %1 小时才能领取糖果</translation>
    </message>
    <message>
        <source>Get candy need wait about %1 hours %2 minutes</source>
        <translation>还需等待约 %1 小时 %2 分钟才能领取糖果</translation>
    </message>
    <message>
        <source>ok</source>
        <translation>确定</translation>
    </message>
    <message>
        <source>assets</source>
        <translation>资产：</translation>
    </message>
    <message>
        <source>candy expire time:</source>
        <translation>糖果有效期：</translation>
    </message>
    <message>
        <source>Asset candy ratio:</source>
        <translation>糖果比例：</translation>
    </message>
    <message>
        <source>Comment:</source>
        <translation>备注：</translation>
    </message>
    <message>
        <source>Send candy failed</source>
        <translation>糖果发送失败</translation>
    </message>
    <message>
        <source>Remark maximum 500 character.</source>
        <translation>备注最多 500 字节 (每个汉字占 3 字节)。</translation>
    </message>
    <message>
        <source>Put candy failed, please check your wallet and try again later!</source>
        <translation>发放糖果失败，请检查钱包后重试！</translation>
    </message>
    <message>
        <source>Please select asset name</source>
        <translation>请选择资产名称</translation>
    </message>
    <message>
        <source>Invalid asset name</source>
        <translation>无效的资产名称</translation>
    </message>
    <message>
        <source>Put candy times used up</source>
        <translation>糖果发放次数已用完</translation>
    </message>
    <message>
        <source>Invalid asset candy amount</source>
        <translation>无效的糖果数量</translation>
    </message>
    <message>
        <source>Invalid remarks</source>
        <translation>无效的备注</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled.</source>
        <translation>点对点功能缺失或已禁用。</translation>
    </message>
    <message>
        <source>Insufficient kova funds</source>
        <translation>KOVA 余额不足</translation>
    </message>
    <message>
        <source>All distribute assets have been used, can not put candy</source>
        <translation>已发行的资产已全部用完，无法发放糖果</translation>
    </message>
    <message>
        <source>You are going put candy:%1,current available assets:%2,can not put candy</source>
        <translation>即将发放糖果：%1，当前可用资产：%2，无法发放糖果</translation>
    </message>
    <message numerus="yes">
        <source>%n month(s)</source>
        <translation>
            <numerusform>%n 个月</numerusform>
        </translation>
    </message>
    <message>
        <source>Are you sure you want to give this candy?

Asset: %1
Candy: %2
Available: %3
To be claimed within: %4
Times left, this one included: %5 of %6

Candy cannot be taken back, not even what nobody claims.</source>
        <translation>确定要发放此糖果吗？

资产：%1
糖果：%2
可用数量：%3
领取期限：%4
剩余次数（含本次）：%5 / %6

糖果发放后无法收回，没有人领取的部分也一样。</translation>
    </message>
</context>
<context>
    <name>ClientModel</name>
    <message>
        <source>Network Alert</source>
        <translation>网络警报</translation>
    </message>
    <message>
        <source>Total: %1 (MW compatible: %2 / Enabled: %3)</source>
        <translation>总计：%1 (支持混维：%2 / 已启用：%3)</translation>
    </message>
</context>
<context>
    <name>CoinControlDialog</name>
    <message>
        <source>Coin Selection</source>
        <translation>选择币</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
    <message>
        <source>(un)select all</source>
        <translation>全选/全不选</translation>
    </message>
    <message>
        <source>Tree mode</source>
        <translation>树状模式</translation>
    </message>
    <message>
        <source>List mode</source>
        <translation>列表模式</translation>
    </message>
    <message>
        <source>(%1 frozen)</source>
        <translation>(%1 个已冻结)</translation>
    </message>
    <message>
        <source>Non-anonymized input selected. &lt;b&gt;Mixwell will be disabled.&lt;/b&gt;&lt;br&gt;&lt;br&gt;If you still want to use Mixwell, please deselect all non-nonymized inputs first and then check Mixwell checkbox again.</source>
        <translation>选择了未匿名的输入。&lt;b&gt;混维将被禁用。&lt;/b&gt;&lt;br&gt;&lt;br&gt;如果仍要使用混维，请先取消选择所有未匿名的输入，再重新勾选混维。</translation>
    </message>
    <message>
        <source>Copy address</source>
        <translation>复制地址</translation>
    </message>
    <message>
        <source>Copy label</source>
        <translation>复制标签</translation>
    </message>
    <message>
        <source>Copy amount</source>
        <translation>复制金额</translation>
    </message>
    <message>
        <source>Copy transaction ID</source>
        <translation>复制交易 ID</translation>
    </message>
    <message>
        <source>Freeze unspent</source>
        <translation>冻结未花费的币</translation>
    </message>
    <message>
        <source>Unfreeze unspent</source>
        <translation>解冻未花费的币</translation>
    </message>
    <message>
        <source>This coin is the collateral of your masternode %1, which ends for good when a payment spends it. Unfreeze it?</source>
        <translation>这枚币是您的主节点 %1 的抵押金，一旦被付款花费，该主节点就永久终止。要解冻吗？</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>Freeze the ticked coins until the program ends</source>
        <translation>冻结勾选的币，直到程序退出</translation>
    </message>
</context>
<context>
    <name>CoinControlFigures</name>
    <message>
        <source>Quantity:</source>
        <translation>数量：</translation>
    </message>
    <message>
        <source>Copy quantity</source>
        <translation>复制数量</translation>
    </message>
    <message>
        <source>Bytes:</source>
        <translation>字节：</translation>
    </message>
    <message>
        <source>Copy bytes</source>
        <translation>复制字节数</translation>
    </message>
    <message>
        <source>Amount:</source>
        <translation>金额：</translation>
    </message>
    <message>
        <source>Copy amount</source>
        <translation>复制金额</translation>
    </message>
    <message>
        <source>Dust:</source>
        <translation>粉尘：</translation>
    </message>
    <message>
        <source>Copy dust</source>
        <translation>复制粉尘</translation>
    </message>
    <message>
        <source>Fee:</source>
        <translation>手续费：</translation>
    </message>
    <message>
        <source>Copy fee</source>
        <translation>复制手续费</translation>
    </message>
    <message>
        <source>After Fee:</source>
        <translation>扣费后：</translation>
    </message>
    <message>
        <source>Copy after fee</source>
        <translation>复制扣费后金额</translation>
    </message>
    <message>
        <source>Change:</source>
        <translation>找零：</translation>
    </message>
    <message>
        <source>Copy change</source>
        <translation>复制找零</translation>
    </message>
    <message>
        <source>This label turns red if any recipient receives an amount smaller than the current dust threshold.</source>
        <translation>如果有收款人收到的金额低于当前的粉尘阈值，此标签会变红。</translation>
    </message>
    <message>
        <source>yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>no</source>
        <translation>否</translation>
    </message>
    <message>
        <source>Can vary +/- %1 vund(s) per input.</source>
        <translation>每个输入可能有 +/- %1 vund 的误差。</translation>
    </message>
</context>
<context>
    <name>CoinControlPanel</name>
    <message>
        <source>Inputs...</source>
        <translation>输入...</translation>
    </message>
    <message>
        <source>automatically selected</source>
        <translation>自动选择</translation>
    </message>
    <message>
        <source>Insufficient funds!</source>
        <translation>余额不足！</translation>
    </message>
    <message>
        <source>Coin Control Features</source>
        <translation>选币功能</translation>
    </message>
    <message>
        <source>If this is activated, but the change address is empty or invalid, change will be sent to a newly generated address.</source>
        <translation>启用此项后，如果找零地址为空或无效，找零将发送到新生成的地址。</translation>
    </message>
    <message>
        <source>Custom change address</source>
        <translation>自定义找零地址</translation>
    </message>
    <message>
        <source>Warning: Invalid Kova address</source>
        <translation>警告：无效的 Kova 地址</translation>
    </message>
    <message>
        <source>Warning: Unknown change address</source>
        <translation>警告：未知的找零地址</translation>
    </message>
    <message>
        <source>(no label)</source>
        <translation>(无标签)</translation>
    </message>
</context>
<context>
    <name>CoinControlTreeWidget</name>
    <message>
        <source>(no label)</source>
        <translation>(无标签)</translation>
    </message>
    <message>
        <source>Amount</source>
        <translation>金额</translation>
    </message>
    <message>
        <source>Received with label</source>
        <translation>收款标签</translation>
    </message>
    <message>
        <source>Received with address</source>
        <translation>收款地址</translation>
    </message>
    <message>
        <source>MW Rounds</source>
        <translation>混维轮数</translation>
    </message>
    <message>
        <source>Date</source>
        <translation>日期</translation>
    </message>
    <message>
        <source>Confirmations</source>
        <translation>确认数</translation>
    </message>
    <message>
        <source>Confirmed</source>
        <translation>已确认</translation>
    </message>
    <message>
        <source>(change)</source>
        <translation>(找零)</translation>
    </message>
    <message>
        <source>change from %1 (%2)</source>
        <translation>来自 %1 (%2) 的找零</translation>
    </message>
    <message>
        <source>n/a</source>
        <translation>无</translation>
    </message>
</context>
<context>
    <name>EditAddressDialog</name>
    <message>
        <source>New receiving address</source>
        <translation>新建收款地址</translation>
    </message>
    <message>
        <source>New sending address</source>
        <translation>新建付款地址</translation>
    </message>
    <message>
        <source>Edit receiving address</source>
        <translation>编辑收款地址</translation>
    </message>
    <message>
        <source>Edit sending address</source>
        <translation>编辑付款地址</translation>
    </message>
    <message>
        <source>The label associated with this address list entry</source>
        <translation>此地址簿条目的标签</translation>
    </message>
    <message>
        <source>The address associated with this address list entry. This can only be modified for sending addresses.</source>
        <translation>此地址簿条目的地址。只有付款地址可以修改。</translation>
    </message>
    <message>
        <source>&amp;Label</source>
        <translation>标签(&amp;L)</translation>
    </message>
    <message>
        <source>&amp;Address</source>
        <translation>地址(&amp;A)</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
    <message>
        <source>The entered address &quot;%1&quot; is not a valid Kova address.</source>
        <translation>输入的地址“%1”不是有效的 Kova 地址。</translation>
    </message>
    <message>
        <source>The entered address &quot;%1&quot; is already in the address book.</source>
        <translation>输入的地址“%1”已在地址簿中。</translation>
    </message>
    <message>
        <source>Could not unlock wallet.</source>
        <translation>无法解锁钱包。</translation>
    </message>
    <message>
        <source>New key generation failed.</source>
        <translation>生成新密钥失败。</translation>
    </message>
</context>
<context>
    <name>FeeSection</name>
    <message>
        <source>Choose...</source>
        <translation>选择...</translation>
    </message>
    <message>
        <source>collapse fee-settings</source>
        <translation>收起手续费设置</translation>
    </message>
    <message>
        <source>Hide</source>
        <translation>隐藏</translation>
    </message>
    <message>
        <source>Transaction Fee:</source>
        <translation>交易手续费：</translation>
    </message>
    <message>
        <source>(Smart fee not initialized yet. This usually takes a few blocks...)</source>
        <translation>(智能手续费尚未初始化，通常需要几个区块...)</translation>
    </message>
    <message>
        <source>Confirmation time:</source>
        <translation>确认时间：</translation>
    </message>
    <message>
        <source>normal</source>
        <translation>正常</translation>
    </message>
    <message>
        <source>fast</source>
        <translation>快速</translation>
    </message>
    <message>
        <source>If the custom fee is set to 1000 vunds and the transaction is only 250 bytes, then &quot;per kilobyte&quot; only pays 250 vunds in fee,&lt;br /&gt;while &quot;at least&quot; pays 1000 vunds. For transactions bigger than a kilobyte both pay by kilobyte.</source>
        <translation>如果自定义手续费为 1000 vund 而交易只有 250 字节，“每千字节”只支付 250 vund，&lt;br /&gt;“至少”则支付 1000 vund。交易大于一千字节时，两者都按千字节计费。</translation>
    </message>
    <message>
        <source>per kilobyte</source>
        <translation>每千字节</translation>
    </message>
    <message>
        <source>If the custom fee is set to 1000 vunds and the transaction is only 250 bytes, then &quot;per kilobyte&quot; only pays 250 vunds in fee,&lt;br /&gt;while &quot;total at least&quot; pays 1000 vunds. For transactions bigger than a kilobyte both pay by kilobyte.</source>
        <translation>如果自定义手续费为 1000 vund 而交易只有 250 字节，“每千字节”只支付 250 vund，&lt;br /&gt;“总额至少”则支付 1000 vund。交易大于一千字节时，两者都按千字节计费。</translation>
    </message>
    <message>
        <source>total at least</source>
        <translation>总额至少</translation>
    </message>
    <message>
        <source>Recommended:</source>
        <translation>推荐：</translation>
    </message>
    <message>
        <source>Custom:</source>
        <translation>自定义：</translation>
    </message>
    <message>
        <source>Paying only the minimum fee is just fine as long as there is less transaction volume than space in the blocks.&lt;br /&gt;But be aware that this can end up in a never confirming transaction once there is more demand for kova transactions than the network can process.</source>
        <translation>只要交易量小于区块容量，只支付最低手续费就足够了。&lt;br /&gt;但请注意，一旦交易需求超过网络的处理能力，这笔交易可能永远无法确认。</translation>
    </message>
    <message>
        <source>(read the tooltip)</source>
        <translation>(请阅读提示)</translation>
    </message>
    <message>
        <source>Send as zero-fee transaction if possible</source>
        <translation>尽可能作为零手续费交易发送</translation>
    </message>
    <message>
        <source>(confirmation may take longer)</source>
        <translation>(确认可能需要更长时间)</translation>
    </message>
    <message>
        <source>Pay only the required fee of %1</source>
        <translation>只支付必需的手续费 %1</translation>
    </message>
    <message numerus="yes">
        <source>Estimated to begin confirmation within %n block(s).</source>
        <translation>
            <numerusform>预计在 %n 个区块内开始确认。</numerusform>
        </translation>
    </message>
    <message>
        <source>Enter the fee that you want to pay.</source>
        <translation>请输入您要支付的手续费。</translation>
    </message>
</context>
<context>
    <name>FreespaceChecker</name>
    <message>
        <source>A new data directory will be created.</source>
        <translation>将创建新的数据目录。</translation>
    </message>
    <message>
        <source>Path already exists, and is not a directory.</source>
        <translation>路径已存在，但不是目录。</translation>
    </message>
    <message>
        <source>Directory already exists. Add %1 if you intend to create a new directory here.</source>
        <translation>目录已存在。如果要在此创建新目录，请加上 %1。</translation>
    </message>
    <message>
        <source>name</source>
        <translation>名称</translation>
    </message>
    <message>
        <source>Cannot create data directory here.</source>
        <translation>无法在此创建数据目录。</translation>
    </message>
    <message>
        <source>Nothing can be written to this directory: %1</source>
        <translation>无法写入此目录：%1</translation>
    </message>
</context>
<context>
    <name>GetCandyWorker</name>
    <message>
        <source>Failed to get the number of candy already received</source>
        <translation>无法获取已被领取的糖果数量</translation>
    </message>
    <message>
        <source>The candy has been picked up</source>
        <translation>糖果已被领完</translation>
    </message>
    <message>
        <source>You have gotten this candy</source>
        <translation>您已领取过该糖果</translation>
    </message>
    <message>
        <source>Invalid candy</source>
        <translation>无效的糖果</translation>
    </message>
    <message>
        <source>Get candy failed, please check your wallet and try again later!</source>
        <translation>领取糖果失败，请检查钱包后重试！</translation>
    </message>
</context>
<context>
    <name>HelpMessageDialog</name>
    <message>
        <source>About Kova Core</source>
        <translation>关于 Kova Core</translation>
    </message>
    <message>
        <source>Command-line options</source>
        <translation>命令行选项</translation>
    </message>
    <message>
        <source>Mixwell information</source>
        <translation>混维说明</translation>
    </message>
    <message>
        <source>Kova Core</source>
        <translation>Kova Core</translation>
    </message>
    <message>
        <source>version</source>
        <translation>版本</translation>
    </message>
    <message>
        <source>(%1-bit)</source>
        <translation>(%1 位)</translation>
    </message>
    <message>
        <source>Usage:</source>
        <translation>用法：</translation>
    </message>
    <message>
        <source>command-line options</source>
        <translation>命令行选项</translation>
    </message>
    <message>
        <source>UI Options:</source>
        <translation>界面选项：</translation>
    </message>
    <message>
        <source>Choose data directory on startup (default: %u)</source>
        <translation>启动时选择数据目录 (默认：%u)</translation>
    </message>
    <message>
        <source>Set language, for example &quot;de_DE&quot; (default: system locale)</source>
        <translation>设置语言，例如 &quot;de_DE&quot; (默认：系统语言)</translation>
    </message>
    <message>
        <source>Start minimized</source>
        <translation>启动时最小化</translation>
    </message>
    <message>
        <source>Set SSL root certificates for payment request (default: -system-)</source>
        <translation>设置付款请求所用的 SSL 根证书 (默认：-system-)</translation>
    </message>
    <message>
        <source>Show splash screen on startup (default: %u)</source>
        <translation>启动时显示启动画面 (默认：%u)</translation>
    </message>
    <message>
        <source>Reset all settings changed in the GUI</source>
        <translation>重置在界面中更改过的所有设置</translation>
    </message>
    <message>
        <source>&lt;h3&gt;Mixwell Basics&lt;/h3&gt;&lt;p&gt;Mixwell gives you financial privacy by obscuring where your funds came from. The funds in your wallet consist of separate inputs, which you can think of as discrete coins. Mixwell mixes your inputs with those of two other people, without your coins ever leaving your wallet.&lt;/p&gt;&lt;hr&gt;&lt;b&gt;The process works like this:&lt;/b&gt;&lt;ol&gt;&lt;li&gt;Your inputs are first broken down into the standard denominations 0.01, 0.1, 1 and 10 KOVA.&lt;/li&gt;&lt;li&gt;Your wallet asks masternodes to mix a denomination. It sends them nothing that identifies you.&lt;/li&gt;&lt;li&gt;When two other people ask for the same denomination, a session begins. The masternode has all three wallets pay the transformed inputs back to themselves, each to a change address of its own.&lt;/li&gt;&lt;li&gt;This is repeated for each denomination. Each pass is called a &quot;round&quot;, and every round makes the origin of your funds exponentially harder to find.&lt;/li&gt;&lt;li&gt;Mixing runs in the background, so your funds are already mixed when you want to pay.&lt;/li&gt;&lt;/ol&gt;&lt;hr&gt;&lt;p&gt;&lt;b&gt;IMPORTANT:&lt;/b&gt; Your wallet holds 1000 change addresses. Each mixing event uses up to 9 of them, so they last for about 100 events. When 900 are used, your wallet must create more, and it can do so only with automatic backups enabled. Users without automatic backups therefore have mixing disabled as well.&lt;/p&gt;&lt;hr&gt;</source>
        <translation>&lt;h3&gt;混维基础&lt;/h3&gt;&lt;p&gt;混维通过隐藏资金的来源来保护您的财务隐私。钱包中的资金由许多独立的输入组成，可以把它们看作一枚枚硬币。混维把您的输入与另外两个人的输入混合，而您的币始终不会离开钱包。&lt;/p&gt;&lt;hr&gt;&lt;b&gt;过程如下：&lt;/b&gt;&lt;ol&gt;&lt;li&gt;首先把您的输入拆分成 0.01、0.1、1 和 10 KOVA 的标准面额。&lt;/li&gt;&lt;li&gt;钱包请求主节点混合某种面额，不会发送任何能识别您身份的信息。&lt;/li&gt;&lt;li&gt;当另外两个人也请求同一面额时，会话开始。主节点让三个钱包把混合后的输入付还给自己，各自使用自己的找零地址。&lt;/li&gt;&lt;li&gt;每种面额都重复此过程。每一次称为一“轮”，每多一轮，追查资金来源的难度都会成倍增加。&lt;/li&gt;&lt;li&gt;混币在后台进行，因此当您要付款时，资金已经混合完毕。&lt;/li&gt;&lt;/ol&gt;&lt;hr&gt;&lt;p&gt;&lt;b&gt;重要：&lt;/b&gt;钱包中有 1000 个找零地址。每次混币最多使用其中 9 个，因此大约够用 100 次。用掉 900 个之后，钱包必须生成更多地址，而这只有在启用自动备份时才能进行。因此，未启用自动备份的用户也无法混币。&lt;/p&gt;&lt;hr&gt;</translation>
    </message>
</context>
<context>
    <name>Intro</name>
    <message>
        <source>Kova Core</source>
        <translation>Kova Core</translation>
    </message>
    <message>
        <source>Error: Specified data directory &quot;%1&quot; cannot be created.</source>
        <translation>错误：无法创建指定的数据目录“%1”。</translation>
    </message>
    <message>
        <source>Welcome</source>
        <translation>欢迎</translation>
    </message>
    <message>
        <source>Use the default data directory</source>
        <translation>使用默认的数据目录</translation>
    </message>
    <message>
        <source>Use a custom data directory:</source>
        <translation>使用自定义的数据目录：</translation>
    </message>
    <message>
        <source>Welcome to Kova Core.</source>
        <translation>欢迎使用 Kova Core。</translation>
    </message>
    <message>
        <source>As this is the first time the program is launched, you can choose where Kova Core will store its data.</source>
        <translation>这是程序第一次启动，您可以选择 Kova Core 存放数据的位置。</translation>
    </message>
    <message>
        <source>Kova Core will download and store a copy of the Kova block chain. At least %1GB of data will be stored in this directory, and it will grow over time. The wallet will also be stored in this directory.</source>
        <translation>Kova Core 将下载并保存一份 Kova 区块链。此目录至少会存放 %1GB 的数据，并随时间增长。钱包也保存在此目录中。</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>错误</translation>
    </message>
    <message>
        <source>%1 GB of free space available</source>
        <translation>可用空间 %1 GB</translation>
    </message>
    <message>
        <source>(of %1 GB needed)</source>
        <translation>(需要 %1 GB)</translation>
    </message>
    <message>
        <source>The files of the data directory &quot;%1&quot; are missing. Your wallet is there. If the directory is on another disk, connect that disk and try again. Another directory begins with a new, empty wallet.</source>
        <translation>数据目录“%1”中的文件缺失。您的钱包就在那里。如果该目录位于另一个磁盘上，请连接该磁盘后重试。选择其他目录将从一个新的空钱包开始。</translation>
    </message>
    <message>
        <source>Try again</source>
        <translation>重试</translation>
    </message>
    <message>
        <source>Choose another directory</source>
        <translation>选择其他目录</translation>
    </message>
    <message>
        <source>Quit</source>
        <translation>退出</translation>
    </message>
    <message>
        <source>The data directory &quot;%1&quot;, which was missing before, is there again. Do you want to use the wallet in it? The one in &quot;%2&quot; stays where it is.</source>
        <translation>之前找不到的数据目录“%1”现在又可用了。您要使用其中的钱包吗？“%2”中的钱包会保留在原处。</translation>
    </message>
    <message>
        <source>Use it again</source>
        <translation>重新使用</translation>
    </message>
    <message>
        <source>Keep the present directory</source>
        <translation>保留当前目录</translation>
    </message>
</context>
<context>
    <name>MainActions</name>
    <message>
        <source>E&amp;xit</source>
        <translation>退出(&amp;X)</translation>
    </message>
    <message>
        <source>Quit application</source>
        <translation>退出程序</translation>
    </message>
    <message>
        <source>&amp;About Kova Core</source>
        <translation>关于 Kova Core(&amp;A)</translation>
    </message>
    <message>
        <source>Show information about Kova Core</source>
        <translation>显示 Kova Core 的相关信息</translation>
    </message>
    <message>
        <source>About &amp;Qt</source>
        <translation>关于 Qt(&amp;Q)</translation>
    </message>
    <message>
        <source>Show information about Qt</source>
        <translation>显示 Qt 的相关信息</translation>
    </message>
    <message>
        <source>&amp;Options...</source>
        <translation>选项(&amp;O)...</translation>
    </message>
    <message>
        <source>Modify configuration options for Kova Core</source>
        <translation>修改 Kova Core 的配置选项</translation>
    </message>
    <message>
        <source>&amp;Show / Hide</source>
        <translation>显示 / 隐藏(&amp;S)</translation>
    </message>
    <message>
        <source>Show or hide the main Window</source>
        <translation>显示或隐藏主窗口</translation>
    </message>
    <message>
        <source>&amp;Command-line options</source>
        <translation>命令行选项(&amp;C)</translation>
    </message>
    <message>
        <source>Show the Kova Core help message to get a list with possible Kova Core command-line options</source>
        <translation>显示 Kova Core 的帮助信息，列出可用的命令行选项</translation>
    </message>
    <message>
        <source>&amp;Mixwell information</source>
        <translation>混维说明(&amp;M)</translation>
    </message>
    <message>
        <source>Show the Mixwell basic information</source>
        <translation>显示混维的基本说明</translation>
    </message>
    <message>
        <source>&amp;Encrypt Wallet...</source>
        <translation>加密钱包(&amp;E)...</translation>
    </message>
    <message>
        <source>Encrypt the private keys that belong to your wallet</source>
        <translation>加密钱包中的私钥</translation>
    </message>
    <message>
        <source>&amp;Backup Wallet...</source>
        <translation>备份钱包(&amp;B)...</translation>
    </message>
    <message>
        <source>Backup wallet to another location</source>
        <translation>将钱包备份到其他位置</translation>
    </message>
    <message>
        <source>&amp;Change Passphrase...</source>
        <translation>修改密码(&amp;C)...</translation>
    </message>
    <message>
        <source>Change the passphrase used for wallet encryption</source>
        <translation>修改用于加密钱包的密码</translation>
    </message>
    <message>
        <source>&amp;Unlock Wallet...</source>
        <translation>解锁钱包(&amp;U)...</translation>
    </message>
    <message>
        <source>Unlock wallet</source>
        <translation>解锁钱包</translation>
    </message>
    <message>
        <source>&amp;Lock Wallet</source>
        <translation>锁定钱包(&amp;L)</translation>
    </message>
    <message>
        <source>Sign &amp;message...</source>
        <translation>签名消息(&amp;M)...</translation>
    </message>
    <message>
        <source>Sign messages with your Kova addresses to prove you own them</source>
        <translation>用您的 Kova 地址为消息签名，以证明您拥有该地址</translation>
    </message>
    <message>
        <source>&amp;Verify message...</source>
        <translation>验证消息(&amp;V)...</translation>
    </message>
    <message>
        <source>Verify messages to ensure they were signed with specified Kova addresses</source>
        <translation>验证消息，确认它由指定的 Kova 地址签名</translation>
    </message>
    <message>
        <source>&amp;Sending addresses...</source>
        <translation>付款地址(&amp;S)...</translation>
    </message>
    <message>
        <source>Show the list of used sending addresses and labels</source>
        <translation>显示用过的付款地址和标签</translation>
    </message>
    <message>
        <source>&amp;Receiving addresses...</source>
        <translation>收款地址(&amp;R)...</translation>
    </message>
    <message>
        <source>Show the list of used receiving addresses and labels</source>
        <translation>显示用过的收款地址和标签</translation>
    </message>
    <message>
        <source>Open &amp;URI...</source>
        <translation>打开 URI(&amp;U)...</translation>
    </message>
    <message>
        <source>Open a kova: URI or payment request</source>
        <translation>打开 kova: 链接或付款请求</translation>
    </message>
    <message>
        <source>&amp;Information</source>
        <translation>信息(&amp;I)</translation>
    </message>
    <message>
        <source>Show diagnostic information</source>
        <translation>显示诊断信息</translation>
    </message>
    <message>
        <source>&amp;Debug console</source>
        <translation>调试控制台(&amp;D)</translation>
    </message>
    <message>
        <source>Open debugging console</source>
        <translation>打开调试控制台</translation>
    </message>
    <message>
        <source>&amp;Network Monitor</source>
        <translation>网络监视器(&amp;N)</translation>
    </message>
    <message>
        <source>Show network monitor</source>
        <translation>显示网络监视器</translation>
    </message>
    <message>
        <source>&amp;Peers list</source>
        <translation>节点列表(&amp;P)</translation>
    </message>
    <message>
        <source>Show peers info</source>
        <translation>显示节点信息</translation>
    </message>
    <message>
        <source>Wallet &amp;Repair</source>
        <translation>钱包修复(&amp;R)</translation>
    </message>
    <message>
        <source>Show wallet repair options</source>
        <translation>显示钱包修复选项</translation>
    </message>
    <message>
        <source>Open Wallet &amp;Configuration File</source>
        <translation>打开钱包配置文件(&amp;C)</translation>
    </message>
    <message>
        <source>Open configuration file</source>
        <translation>打开配置文件</translation>
    </message>
    <message>
        <source>Open &amp;Masternode Configuration File</source>
        <translation>打开主节点配置文件(&amp;M)</translation>
    </message>
    <message>
        <source>Open Masternode configuration file</source>
        <translation>打开主节点配置文件</translation>
    </message>
    <message>
        <source>Show Automatic &amp;Backups</source>
        <translation>显示自动备份(&amp;B)</translation>
    </message>
    <message>
        <source>Show automatically created wallet backups</source>
        <translation>显示自动创建的钱包备份</translation>
    </message>
</context>
<context>
    <name>MainStatusBar</name>
    <message>
        <source>Back up your wallet regularly</source>
        <translation>请定期备份钱包</translation>
    </message>
    <message numerus="yes">
        <source>%n active connection(s) to Kova network</source>
        <translation>
            <numerusform>与 Kova 网络有 %n 个活动连接</numerusform>
        </translation>
    </message>
    <message>
        <source>Network activity disabled</source>
        <translation>网络活动已禁用</translation>
    </message>
    <message numerus="yes">
        <source>Processed %n block(s) of transaction history.</source>
        <translation>
            <numerusform>已处理 %n 个区块的交易记录。</numerusform>
        </translation>
    </message>
    <message>
        <source>%1 behind</source>
        <translation>落后 %1</translation>
    </message>
    <message>
        <source>Catching up...</source>
        <translation>正在追赶进度...</translation>
    </message>
    <message>
        <source>Last received block was generated %1 ago.</source>
        <translation>最后收到的区块生成于 %1前。</translation>
    </message>
    <message>
        <source>Transactions after this will not yet be visible.</source>
        <translation>在此之后的交易暂时不可见。</translation>
    </message>
    <message>
        <source>Connecting to peers...</source>
        <translation>正在连接节点...</translation>
    </message>
    <message>
        <source>Reindexing blocks on disk...</source>
        <translation>正在重建磁盘上的区块索引...</translation>
    </message>
    <message>
        <source>Indexing blocks on disk...</source>
        <translation>正在为磁盘上的区块建立索引...</translation>
    </message>
    <message>
        <source>Processing blocks on disk...</source>
        <translation>正在处理磁盘上的区块...</translation>
    </message>
    <message>
        <source>Synchronizing with network...</source>
        <translation>正在与网络同步...</translation>
    </message>
    <message>
        <source>Syncing Headers (%1%)...</source>
        <translation>正在同步区块头 (%1%)...</translation>
    </message>
    <message>
        <source>Synchronizing additional data: %p%</source>
        <translation>正在同步附加数据：%p%</translation>
    </message>
    <message>
        <source>Up to date</source>
        <translation>已是最新</translation>
    </message>
    <message>
        <source>HD key generation is &lt;b&gt;enabled&lt;/b&gt;</source>
        <translation>HD 密钥生成&lt;b&gt;已启用&lt;/b&gt;</translation>
    </message>
    <message>
        <source>HD key generation is &lt;b&gt;disabled&lt;/b&gt;</source>
        <translation>HD 密钥生成&lt;b&gt;已禁用&lt;/b&gt;</translation>
    </message>
    <message>
        <source>Wallet is &lt;b&gt;encrypted&lt;/b&gt; and currently &lt;b&gt;locked&lt;/b&gt;</source>
        <translation>钱包&lt;b&gt;已加密&lt;/b&gt;，当前&lt;b&gt;已锁定&lt;/b&gt;</translation>
    </message>
    <message>
        <source>Wallet is &lt;b&gt;encrypted&lt;/b&gt; and currently &lt;b&gt;unlocked&lt;/b&gt; for mixing only</source>
        <translation>钱包&lt;b&gt;已加密&lt;/b&gt;，当前仅为混币&lt;b&gt;解锁&lt;/b&gt;</translation>
    </message>
    <message>
        <source>Wallet is &lt;b&gt;encrypted&lt;/b&gt; and currently &lt;b&gt;unlocked&lt;/b&gt;</source>
        <translation>钱包&lt;b&gt;已加密&lt;/b&gt;，当前&lt;b&gt;已解锁&lt;/b&gt;</translation>
    </message>
    <message>
        <source>There is no connection.</source>
        <translation>没有连接。</translation>
    </message>
</context>
<context>
    <name>MasternodeList</name>
    <message>
        <source>Address</source>
        <translation>地址</translation>
    </message>
    <message>
        <source>Protocol</source>
        <translation>协议</translation>
    </message>
    <message>
        <source>Status</source>
        <translation>状态</translation>
    </message>
    <message>
        <source>Active</source>
        <translation>活跃时长</translation>
    </message>
    <message>
        <source>Last Seen</source>
        <translation>最后在线</translation>
    </message>
    <message>
        <source>Payee</source>
        <translation>收款人</translation>
    </message>
    <message>
        <source>My Masternodes</source>
        <translation>我的主节点</translation>
    </message>
    <message>
        <source>All Masternodes</source>
        <translation>所有主节点</translation>
    </message>
    <message>
        <source>Alias</source>
        <translation>别名</translation>
    </message>
    <message>
        <source>Start alias</source>
        <translation>启动此别名</translation>
    </message>
    <message>
        <source>Note: Status of your masternodes in local wallet can potentially be slightly incorrect.&lt;br /&gt;Always wait for wallet to sync additional data and then double check from another node&lt;br /&gt;if your masternode should be running but you still do not see &quot;ENABLED&quot; in &quot;Status&quot; field.</source>
        <translation>注意：本地钱包中显示的主节点状态可能略有偏差。&lt;br /&gt;如果主节点应当在运行，而“状态”栏仍未显示“ENABLED”，&lt;br /&gt;请等待钱包同步完附加数据，再从其他节点核对。</translation>
    </message>
    <message>
        <source>S&amp;tart alias</source>
        <translation>启动此别名(&amp;T)</translation>
    </message>
    <message>
        <source>Start &amp;all</source>
        <translation>全部启动(&amp;A)</translation>
    </message>
    <message>
        <source>Start &amp;MISSING</source>
        <translation>启动缺失的节点(&amp;M)</translation>
    </message>
    <message>
        <source>&amp;Update status</source>
        <translation>更新状态(&amp;U)</translation>
    </message>
    <message>
        <source>Status will be updated automatically in (sec):</source>
        <translation>状态将自动更新，剩余秒数：</translation>
    </message>
    <message>
        <source>Filter masternode list</source>
        <translation>筛选主节点列表</translation>
    </message>
    <message>
        <source>Filter List:</source>
        <translation>筛选列表：</translation>
    </message>
    <message>
        <source>Node Count:</source>
        <translation>节点数量：</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>Confirm masternode start</source>
        <translation>确认启动主节点</translation>
    </message>
    <message>
        <source>Are you sure you want to start masternode %1?</source>
        <translation>确定要启动主节点 %1 吗？</translation>
    </message>
    <message>
        <source>Successfully started masternode.</source>
        <translation>主节点启动成功。</translation>
    </message>
    <message>
        <source>Failed to start masternode.</source>
        <translation>主节点启动失败。</translation>
    </message>
    <message>
        <source>Error:</source>
        <translation>错误：</translation>
    </message>
    <message>
        <source>Confirm all masternodes start</source>
        <translation>确认启动所有主节点</translation>
    </message>
    <message>
        <source>Are you sure you want to start ALL masternodes?</source>
        <translation>确定要启动所有主节点吗？</translation>
    </message>
    <message>
        <source>Command is not available right now</source>
        <translation>当前无法使用此命令</translation>
    </message>
    <message>
        <source>You can&apos;t use this command until masternode list is synced</source>
        <translation>主节点列表同步完成后才能使用此命令</translation>
    </message>
    <message>
        <source>Confirm missing masternodes start</source>
        <translation>确认启动缺失的主节点</translation>
    </message>
    <message>
        <source>Are you sure you want to start MISSING masternodes?</source>
        <translation>确定要启动缺失 (MISSING) 的主节点吗？</translation>
    </message>
    <message>
        <source>masternodes</source>
        <translation>主节点</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
    <message>
        <source>Successfully started %1 masternodes, failed to start %2, total %3</source>
        <translation>成功启动 %1 个主节点，失败 %2 个，共 %3 个</translation>
    </message>
    <message>
        <source>A masternode that runs already is announced anew. It then gets no payment for about %1.</source>
        <translation>已经在运行的主节点会被重新公布，此后大约 %1 内得不到付款。</translation>
    </message>
</context>
<context>
    <name>MerchantLink</name>
    <message>
        <source>It took too long.</source>
        <translation>耗时过长。</translation>
    </message>
</context>
<context>
    <name>MixingBackup</name>
    <message>
        <source>WARNING! Something went wrong on automatic backup</source>
        <translation>警告！自动备份出现问题</translation>
    </message>
    <message>
        <source>ERROR! Failed to create automatic backup</source>
        <translation>错误！无法创建自动备份</translation>
    </message>
    <message>
        <source>Mixing is disabled, please close your wallet and fix the issue!</source>
        <translation>混币已禁用，请关闭钱包并解决此问题！</translation>
    </message>
    <message>
        <source>see debug.log for details.</source>
        <translation>详情请见 debug.log。</translation>
    </message>
    <message>
        <source>Mixwell</source>
        <translation>混维</translation>
    </message>
    <message>
        <source>Last automatic backup: %1</source>
        <translation>上次自动备份：%1</translation>
    </message>
    <message>
        <source>Mixing has used most keys of the last automatic backup, so a new one was made.</source>
        <translation>混币已用掉上次自动备份中的大部分密钥，因此已创建新的备份。</translation>
    </message>
    <message>
        <source>Copies that you keep elsewhere lack the new keys: replace them.</source>
        <translation>您保存在别处的副本没有新密钥：请替换它们。</translation>
    </message>
</context>
<context>
    <name>MixingPanel</name>
    <message>
        <source>Automatic backups are disabled, no mixing available!</source>
        <translation>自动备份已禁用，无法混币！</translation>
    </message>
    <message>
        <source>Disabled</source>
        <translation>已禁用</translation>
    </message>
    <message>
        <source>Mixwell</source>
        <translation>混维</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
    <message>
        <source>WARNING! Failed to replenish keypool, please unlock your wallet to do so.</source>
        <translation>警告！无法补充密钥池，请解锁钱包以便补充。</translation>
    </message>
    <message>
        <source>Stop Mixing</source>
        <translation>停止混币</translation>
    </message>
    <message>
        <source>Start Mixing</source>
        <translation>开始混币</translation>
    </message>
    <message>
        <source>keys left: %1</source>
        <translation>剩余密钥：%1</translation>
    </message>
    <message>
        <source>Enabled</source>
        <translation>已启用</translation>
    </message>
    <message>
        <source>Last Mixwell message:</source>
        <translation>最近的混维消息：</translation>
    </message>
    <message>
        <source>N/A</source>
        <translation>无</translation>
    </message>
    <message>
        <source>If you don&apos;t want to see internal Mixwell fees/transactions select &quot;Most Common&quot; as Type on the &quot;Transactions&quot; tab.</source>
        <translation>如果不想看到混维内部的手续费和交易，请在“交易记录”页把类型设为“最常用”。</translation>
    </message>
    <message>
        <source>Mixwell requires at least %1 to use.</source>
        <translation>使用混维至少需要 %1。</translation>
    </message>
    <message>
        <source>Wallet is locked and user declined to unlock. Disabling Mixwell.</source>
        <translation>钱包已锁定且用户拒绝解锁，混维将被禁用。</translation>
    </message>
    <message>
        <source>Mixwell was successfully reset.</source>
        <translation>混维已重置。</translation>
    </message>
    <message>
        <source>out of sync</source>
        <translation>未同步</translation>
    </message>
    <message>
        <source>The displayed information may be out of date. Your wallet automatically synchronizes with the Kova network after a connection is established, but this process has not completed yet.</source>
        <translation>显示的信息可能已过时。建立连接后钱包会自动与 Kova 网络同步，但同步尚未完成。</translation>
    </message>
    <message>
        <source>Start/Stop Mixing</source>
        <translation>开始/停止混币</translation>
    </message>
    <message>
        <source>Mixing</source>
        <translation>混币</translation>
    </message>
    <message>
        <source>Submitted Denom:</source>
        <translation>已提交的面额：</translation>
    </message>
    <message>
        <source>n/a</source>
        <translation>无</translation>
    </message>
    <message>
        <source>The denominations you submitted to the Masternode.&lt;br&gt;To mix, other users must submit the exact same denominations.</source>
        <translation>您提交给主节点的面额。&lt;br&gt;其他用户必须提交完全相同的面额才能混币。</translation>
    </message>
    <message>
        <source>Status:</source>
        <translation>状态：</translation>
    </message>
    <message>
        <source>Mixwell Balance:</source>
        <translation>混维余额：</translation>
    </message>
    <message>
        <source>Amount and Rounds:</source>
        <translation>金额和轮数：</translation>
    </message>
    <message>
        <source>Try Mix</source>
        <translation>尝试混币</translation>
    </message>
    <message>
        <source>Try to manually submit a Mixwell request.</source>
        <translation>尝试手动提交混维请求。</translation>
    </message>
    <message>
        <source>Reset</source>
        <translation>重置</translation>
    </message>
    <message>
        <source>Reset the current status of Mixwell (can interrupt Mixwell if it&apos;s in the process of Mixing, which can cost you money!)</source>
        <translation>重置混维的当前状态 (可能中断正在进行的混币，并因此产生费用！)</translation>
    </message>
</context>
<context>
    <name>MixingProgress</name>
    <message numerus="yes">
        <source>%n Rounds</source>
        <translation>
            <numerusform>%n 轮</numerusform>
        </translation>
    </message>
    <message>
        <source>Found enough compatible inputs to anonymize %1</source>
        <translation>已找到足够的兼容输入，可匿名 %1</translation>
    </message>
    <message>
        <source>Not enough compatible inputs to anonymize &lt;span style=&apos;color:red;&apos;&gt;%1&lt;/span&gt;,&lt;br&gt;will anonymize &lt;span style=&apos;color:red;&apos;&gt;%2&lt;/span&gt; instead</source>
        <translation>没有足够的兼容输入来匿名 &lt;span style=&apos;color:red;&apos;&gt;%1&lt;/span&gt;，&lt;br&gt;将改为匿名 &lt;span style=&apos;color:red;&apos;&gt;%2&lt;/span&gt;</translation>
    </message>
    <message>
        <source>Overall progress</source>
        <translation>总体进度</translation>
    </message>
    <message>
        <source>Denominated</source>
        <translation>已拆分面额</translation>
    </message>
    <message>
        <source>Mixed</source>
        <translation>已混合</translation>
    </message>
    <message>
        <source>Anonymized</source>
        <translation>已匿名</translation>
    </message>
    <message numerus="yes">
        <source>Denominated inputs have %5 of %n rounds on average</source>
        <translation>
            <numerusform>已拆分面额的输入平均完成 %n 轮中的 %5 轮</numerusform>
        </translation>
    </message>
    <message>
        <source>No inputs detected</source>
        <translation>未检测到输入</translation>
    </message>
</context>
<context>
    <name>ModalOverlay</name>
    <message>
        <source>Hide</source>
        <translation>隐藏</translation>
    </message>
    <message>
        <source>Recent transactions may not yet be visible, and therefore your wallet&apos;s balance might be incorrect. This information will be correct once your wallet has finished synchronizing with the Kova network, as detailed below.</source>
        <translation>最近的交易可能还不可见，因此钱包余额可能不正确。钱包与 Kova 网络同步完成后，这些信息才是正确的，详情如下。</translation>
    </message>
    <message>
        <source>Attempting to spend Kova that are affected by not-yet-displayed transactions will not be accepted by the network.</source>
        <translation>如果尝试花费受尚未显示的交易影响的 Kova，网络将不予接受。</translation>
    </message>
    <message>
        <source>Unknown...</source>
        <translation>未知...</translation>
    </message>
    <message>
        <source>~</source>
        <translation>~</translation>
    </message>
    <message>
        <source>calculating...</source>
        <translation>正在计算...</translation>
    </message>
    <message>
        <source>Number of blocks left</source>
        <translation>剩余区块数</translation>
    </message>
    <message>
        <source>Last block time</source>
        <translation>最新区块时间</translation>
    </message>
    <message>
        <source>Progress</source>
        <translation>进度</translation>
    </message>
    <message>
        <source>Progress increase per hour</source>
        <translation>每小时进度</translation>
    </message>
    <message>
        <source>Estimated time left until synced</source>
        <translation>预计剩余同步时间</translation>
    </message>
    <message>
        <source>Unknown. Syncing Headers (%1)...</source>
        <translation>未知。正在同步区块头 (%1)...</translation>
    </message>
</context>
<context>
    <name>Notificator</name>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
</context>
<context>
    <name>OpenURIDialog</name>
    <message>
        <source>Open URI</source>
        <translation>打开 URI</translation>
    </message>
    <message>
        <source>Select payment request file</source>
        <translation>选择付款请求文件</translation>
    </message>
    <message>
        <source>URI:</source>
        <translation>URI：</translation>
    </message>
    <message>
        <source>Open payment request from URI or file</source>
        <translation>从 URI 或文件打开付款请求</translation>
    </message>
    <message>
        <source>Select payment request file to open</source>
        <translation>选择要打开的付款请求文件</translation>
    </message>
</context>
<context>
    <name>OptionsDialog</name>
    <message>
        <source>default</source>
        <translation>默认</translation>
    </message>
    <message>
        <source>none</source>
        <translation>无</translation>
    </message>
    <message>
        <source>The start on system login could not be changed.</source>
        <translation>无法更改登录时自动启动的设置。</translation>
    </message>
    <message>
        <source>Client restart required to activate changes.</source>
        <translation>需要重启客户端才能使更改生效。</translation>
    </message>
    <message>
        <source>Client will be shut down. Do you want to proceed?</source>
        <translation>客户端即将关闭，要继续吗？</translation>
    </message>
    <message>
        <source>Confirm options reset</source>
        <translation>确认重置选项</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>The supplied proxy address is invalid.</source>
        <translation>提供的代理地址无效。</translation>
    </message>
    <message>
        <source>This change would require a client restart.</source>
        <translation>此更改需要重启客户端。</translation>
    </message>
    <message>
        <source>Options</source>
        <translation>选项</translation>
    </message>
    <message>
        <source>&amp;Main</source>
        <translation>常规(&amp;M)</translation>
    </message>
    <message>
        <source>W&amp;allet</source>
        <translation>钱包(&amp;A)</translation>
    </message>
    <message>
        <source>&amp;Network</source>
        <translation>网络(&amp;N)</translation>
    </message>
    <message>
        <source>&amp;Display</source>
        <translation>显示(&amp;D)</translation>
    </message>
    <message>
        <source>&amp;Start Kova Core on system login</source>
        <translation>登录系统时启动 Kova Core(&amp;S)</translation>
    </message>
    <message>
        <source>Automatically start Kova Core after logging in to the system.</source>
        <translation>登录系统后自动启动 Kova Core。</translation>
    </message>
    <message>
        <source>(0 = auto, &lt;0 = leave that many cores free)</source>
        <translation>(0 = 自动，&lt;0 = 保留这么多空闲核心)</translation>
    </message>
    <message>
        <source>Size of &amp;database cache</source>
        <translation>数据库缓存大小(&amp;D)</translation>
    </message>
    <message>
        <source>MB</source>
        <translation>MB</translation>
    </message>
    <message>
        <source>Number of script &amp;verification threads</source>
        <translation>脚本验证线程数(&amp;V)</translation>
    </message>
    <message>
        <source>Enable coin &amp;control features</source>
        <translation>启用选币功能(&amp;C)</translation>
    </message>
    <message>
        <source>Whether to show coin control features or not.</source>
        <translation>是否显示选币功能。</translation>
    </message>
    <message>
        <source>Show Masternodes Tab</source>
        <translation>显示主节点页</translation>
    </message>
    <message>
        <source>Show additional tab listing all your masternodes in first sub-tab&lt;br/&gt;and all masternodes on the network in second sub-tab.</source>
        <translation>显示额外的页面：第一个标签页列出您的所有主节点，&lt;br/&gt;第二个列出网络上的所有主节点。</translation>
    </message>
    <message>
        <source>Enable advanced Mixwell interface</source>
        <translation>启用混维高级界面</translation>
    </message>
    <message>
        <source>Show additional information and buttons for Mixwell on overview screen.</source>
        <translation>在概况页显示混维的更多信息和按钮。</translation>
    </message>
    <message>
        <source>Warn if Mixwell is running out of keys</source>
        <translation>混维的密钥即将用完时发出警告</translation>
    </message>
    <message>
        <source>Enable Mixwell &amp;multi-session</source>
        <translation>启用混维多会话(&amp;M)</translation>
    </message>
    <message>
        <source>Whether to use experimental Mixwell mode with multiple mixing sessions per block.&lt;br/&gt;Note: You must use this feature carefully.&lt;br/&gt;Make sure you always have recent wallet (auto)backup in a safe place!</source>
        <translation>是否使用试验性的混维模式，在每个区块内进行多次混币会话。&lt;br/&gt;注意：请谨慎使用此功能。&lt;br/&gt;请始终确保在安全的地方存有最新的钱包 (自动) 备份！</translation>
    </message>
    <message>
        <source>&amp;Spend unconfirmed change</source>
        <translation>花费未确认的找零(&amp;S)</translation>
    </message>
    <message>
        <source>If you disable the spending of unconfirmed change, the change from a transaction&lt;br/&gt;cannot be used until that transaction has at least one confirmation.&lt;br/&gt;This also affects how your balance is computed.</source>
        <translation>如果禁止花费未确认的找零，交易的找零&lt;br/&gt;要等该交易至少有一个确认后才能使用。&lt;br/&gt;这也会影响余额的计算。</translation>
    </message>
    <message>
        <source>Expert</source>
        <translation>专家</translation>
    </message>
    <message>
        <source>Mixwell rounds to use</source>
        <translation>混维轮数</translation>
    </message>
    <message>
        <source>This setting determines the amount of individual masternodes that an input will be anonymized through.&lt;br/&gt;More rounds of anonymization gives a higher degree of privacy, but also costs more in fees.</source>
        <translation>此设置决定一个输入要经过多少个不同的主节点进行匿名。&lt;br/&gt;轮数越多，隐私程度越高，但手续费也越多。</translation>
    </message>
    <message>
        <source>Amount of Kova to keep anonymized</source>
        <translation>保持匿名的 Kova 数量</translation>
    </message>
    <message>
        <source>This amount acts as a threshold to turn off Mixwell once it&apos;s reached.</source>
        <translation>达到此数量后，混维将停止。</translation>
    </message>
    <message>
        <source>Map port using &amp;UPnP</source>
        <translation>使用 UPnP 映射端口(&amp;U)</translation>
    </message>
    <message>
        <source>Automatically open the Kova Core client port on the router. This only works when your router supports UPnP and it is enabled.</source>
        <translation>自动在路由器上打开 Kova Core 客户端的端口。仅当路由器支持并启用了 UPnP 时有效。</translation>
    </message>
    <message>
        <source>Allow incoming connections</source>
        <translation>允许传入连接</translation>
    </message>
    <message>
        <source>Accept connections from outside</source>
        <translation>接受来自外部的连接</translation>
    </message>
    <message>
        <source>&amp;Connect through SOCKS5 proxy (default proxy):</source>
        <translation>通过 SOCKS5 代理连接 (默认代理)(&amp;C)：</translation>
    </message>
    <message>
        <source>Connect to the Kova network through a SOCKS5 proxy.</source>
        <translation>通过 SOCKS5 代理连接 Kova 网络。</translation>
    </message>
    <message>
        <source>Use separate SOCKS5 proxy to reach peers via Tor hidden services:</source>
        <translation>使用单独的 SOCKS5 代理连接 Tor 隐藏服务上的节点：</translation>
    </message>
    <message>
        <source>Connect to the Kova network through a separate SOCKS5 proxy for Tor hidden services.</source>
        <translation>通过单独的 SOCKS5 代理经 Tor 隐藏服务连接 Kova 网络。</translation>
    </message>
    <message>
        <source>IP address of the proxy (e.g. IPv4: 127.0.0.1 / IPv6: ::1)</source>
        <translation>代理的 IP 地址 (例如 IPv4：127.0.0.1 / IPv6：::1)</translation>
    </message>
    <message>
        <source>Port of the proxy (e.g. 9050)</source>
        <translation>代理的端口 (例如 9050)</translation>
    </message>
    <message>
        <source>Proxy &amp;IP:</source>
        <translation>代理 IP(&amp;I)：</translation>
    </message>
    <message>
        <source>&amp;Port:</source>
        <translation>端口(&amp;P)：</translation>
    </message>
    <message>
        <source>Used for reaching peers via:</source>
        <translation>用于连接以下网络的节点：</translation>
    </message>
    <message>
        <source>Shows, if the supplied default SOCKS5 proxy is used to reach peers via this network type.</source>
        <translation>显示默认的 SOCKS5 代理是否用于连接此类网络的节点。</translation>
    </message>
    <message>
        <source>IPv4</source>
        <translation>IPv4</translation>
    </message>
    <message>
        <source>IPv6</source>
        <translation>IPv6</translation>
    </message>
    <message>
        <source>Tor</source>
        <translation>Tor</translation>
    </message>
    <message>
        <source>The user interface language can be set here. This setting will take effect after restarting Kova Core.</source>
        <translation>可在此设置界面语言。此设置在重启 Kova Core 后生效。</translation>
    </message>
    <message>
        <source>Language missing or translation incomplete? Help with the translations at %1</source>
        <translation>缺少语言或翻译不完整？欢迎到 %1 参与翻译</translation>
    </message>
    <message>
        <source>Choose the default subdivision unit to show in the interface and when sending coins.</source>
        <translation>选择在界面中和付款时使用的默认单位。</translation>
    </message>
    <message>
        <source>Third party URLs (e.g. a block explorer) that appear in the transactions tab as context menu items.&lt;br/&gt;%s in the URL is replaced by transaction hash. Multiple URLs are separated by vertical bar |.</source>
        <translation>显示在交易记录右键菜单中的第三方网址 (例如区块浏览器)。&lt;br/&gt;网址中的 %s 会被替换为交易哈希。多个网址用竖线 | 分隔。</translation>
    </message>
    <message>
        <source>User Interface &amp;language:</source>
        <translation>界面语言(&amp;L)：</translation>
    </message>
    <message>
        <source>User Interface Theme:</source>
        <translation>界面主题：</translation>
    </message>
    <message>
        <source>&amp;Unit to show amounts in:</source>
        <translation>金额的显示单位(&amp;U)：</translation>
    </message>
    <message>
        <source>Decimal digits</source>
        <translation>小数位数</translation>
    </message>
    <message>
        <source>Third party transaction URLs</source>
        <translation>第三方交易网址</translation>
    </message>
    <message>
        <source>Active command-line options that override above options:</source>
        <translation>覆盖以上选项的命令行选项：</translation>
    </message>
    <message>
        <source>&amp;Reset Options</source>
        <translation>重置选项(&amp;R)</translation>
    </message>
    <message>
        <source>Reset all client options to default.</source>
        <translation>将客户端的所有选项恢复为默认值。</translation>
    </message>
    <message>
        <source>&amp;OK</source>
        <translation>确定(&amp;O)</translation>
    </message>
    <message>
        <source>&amp;Cancel</source>
        <translation>取消(&amp;C)</translation>
    </message>
    <message>
        <source>All settings of this dialog get their first values again, and so do the chosen fee, the filters and the places of the windows. The wallet stays where it is.</source>
        <translation>此对话框中的所有设置都会恢复为初始值，所选的手续费、筛选条件和窗口位置也一样。钱包保留在原处。</translation>
    </message>
    <message>
        <source>The next start no longer uses the proxy %1, so others can see your address.</source>
        <translation>下次启动时不再使用代理 %1，其他人将能看到您的地址。</translation>
    </message>
    <message>
        <source>Show a notice when Mixwell has used most keys of the last automatic backup and a new one was made.</source>
        <translation>混维用掉上次自动备份中的大部分密钥并创建新备份时显示通知。</translation>
    </message>
    <message>
        <source>The proxy port must be a number from 1 to 65535.</source>
        <translation>代理端口必须是 1 到 65535 之间的数字。</translation>
    </message>
</context>
<context>
    <name>OverViewEntry</name>
    <message>
        <source>total:</source>
        <translation>总计：</translation>
    </message>
    <message>
        <source>Available:</source>
        <translation>可用：</translation>
    </message>
    <message>
        <source>Pending:</source>
        <translation>待确认：</translation>
    </message>
    <message>
        <source>Locked:</source>
        <translation>已锁定：</translation>
    </message>
</context>
<context>
    <name>OverviewPage</name>
    <message>
        <source>Available:</source>
        <translation>可用：</translation>
    </message>
    <message>
        <source>Watch Only Available:</source>
        <translation>观察地址可用：</translation>
    </message>
    <message>
        <source>Pending:</source>
        <translation>待确认：</translation>
    </message>
    <message>
        <source>Watch Only Pending:</source>
        <translation>观察地址待确认：</translation>
    </message>
    <message>
        <source>Immature:</source>
        <translation>未成熟：</translation>
    </message>
    <message>
        <source>Watch Only Immature:</source>
        <translation>观察地址未成熟：</translation>
    </message>
    <message>
        <source>Locked:</source>
        <translation>已锁定：</translation>
    </message>
    <message>
        <source>Watch Only Locked:</source>
        <translation>观察地址已锁定：</translation>
    </message>
    <message>
        <source>Total:</source>
        <translation>总计：</translation>
    </message>
    <message>
        <source>Watch Only Total:</source>
        <translation>观察地址总计：</translation>
    </message>
    <message>
        <source>Other assets</source>
        <translation>其他资产</translation>
    </message>
</context>
<context>
    <name>PayloadFields</name>
    <message>
        <source>Maximum %1 characters</source>
        <translation>最多 %1 字节 (每个汉字占 3 字节)</translation>
    </message>
    <message>
        <source>The minimum %1 month, the maximum %2 months</source>
        <translation>最少 %1 个月，最多 %2 个月</translation>
    </message>
    <message>
        <source>Assets Total 1‰ </source>
        <translation>资产总量的 1‰</translation>
    </message>
    <message>
        <source>Assets Total 10%</source>
        <translation>资产总量的 10%</translation>
    </message>
</context>
<context>
    <name>PayloadForm</name>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
    <message>
        <source>Wallet unavailable</source>
        <translation>钱包不可用</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>Invalid cancelled kova amount</source>
        <translation>此区块链的高度还不够，暂时不能发行资产或注册应用。没有销毁任何 KOVA。</translation>
    </message>
    <message>
        <source>Invalid asset name</source>
        <translation>无效的资产名称</translation>
    </message>
    <message>
        <source>Non-existent asset id</source>
        <translation>资产 ID 不存在</translation>
    </message>
    <message>
        <source>You are not the admin</source>
        <translation>您不是管理员</translation>
    </message>
    <message>
        <source>Invalid candy expired (min: %1, max: %2)</source>
        <translation>无效的糖果有效期 (最少 %1，最多 %2)</translation>
    </message>
    <message>
        <source>Insufficient kova funds, this transaction requires a transaction fee of at least %1!</source>
        <translation>KOVA 余额不足，此交易至少需要 %1 的手续费！</translation>
    </message>
    <message>
        <source>Nothing was sent, because the wallet does not know the newest blocks of the network yet. Try again as soon as the wallet is up to date, which needs a connection to the network.</source>
        <translation>未发送任何内容，因为钱包尚未获得网络的最新区块。请在钱包同步到最新后重试，这需要连接到网络。</translation>
    </message>
    <message>
        <source>The transaction leaves %1. The page Transactions shows when it has been sent.</source>
        <translation>交易将%1发出。“交易记录”页面会显示它是否已发送。</translation>
    </message>
</context>
<context>
    <name>PaymentServer</name>
    <message>
        <source>Payment request error</source>
        <translation>付款请求错误</translation>
    </message>
    <message>
        <source>Cannot start kova: click-to-pay handler</source>
        <translation>无法启动 kova: 点击付款处理程序</translation>
    </message>
    <message>
        <source>URI handling</source>
        <translation>URI 处理</translation>
    </message>
    <message>
        <source>URI cannot be parsed! This can be caused by an invalid Kova address or malformed URI parameters.</source>
        <translation>无法解析 URI！可能是 Kova 地址无效或 URI 参数格式错误。</translation>
    </message>
    <message>
        <source>Invalid payment address %1</source>
        <translation>无效的付款地址 %1</translation>
    </message>
    <message>
        <source>Payment request fetch URL is invalid: %1</source>
        <translation>获取付款请求的网址无效：%1</translation>
    </message>
    <message>
        <source>Payment request file handling</source>
        <translation>付款请求文件处理</translation>
    </message>
    <message>
        <source>Payment request file cannot be read! This can be caused by an invalid payment request file.</source>
        <translation>无法读取付款请求文件！该文件可能无效。</translation>
    </message>
    <message>
        <source>Error communicating with %1: %2</source>
        <translation>与 %1 通信时出错：%2</translation>
    </message>
    <message>
        <source>Payment request cannot be parsed!</source>
        <translation>无法解析付款请求！</translation>
    </message>
    <message>
        <source>Not an http or https URL</source>
        <translation>不是 http 或 https 网址</translation>
    </message>
    <message>
        <source>Refund from %1</source>
        <translation>来自 %1 的退款</translation>
    </message>
    <message>
        <source>Bad response from server %1</source>
        <translation>服务器 %1 的响应有误</translation>
    </message>
    <message>
        <source>Payment acknowledged</source>
        <translation>付款已获确认</translation>
    </message>
    <message>
        <source>Payment request rejected</source>
        <translation>付款请求被拒绝</translation>
    </message>
    <message>
        <source>Payment request %1 is too large (%2 bytes, allowed %3 bytes).</source>
        <translation>付款请求 %1 过大 (%2 字节，允许 %3 字节)。</translation>
    </message>
    <message>
        <source>Network request error</source>
        <translation>网络请求错误</translation>
    </message>
    <message>
        <source>Payment request is not initialized.</source>
        <translation>付款请求未初始化。</translation>
    </message>
    <message>
        <source>Payment request network doesn&apos;t match client network.</source>
        <translation>付款请求的网络与客户端的网络不一致。</translation>
    </message>
    <message>
        <source>Payment request expired.</source>
        <translation>付款请求已过期。</translation>
    </message>
    <message>
        <source>Unverified payment requests to custom payment scripts are unsupported.</source>
        <translation>不支持向自定义脚本付款的未验证付款请求。</translation>
    </message>
    <message>
        <source>Invalid payment request.</source>
        <translation>无效的付款请求。</translation>
    </message>
    <message>
        <source>Requested payment amount of %1 is too small (considered dust).</source>
        <translation>请求的付款金额 %1 过小 (视为粉尘)。</translation>
    </message>
    <message>
        <source>The network options leave no way to it.</source>
        <translation>网络选项没有留下可到达它的途径。</translation>
    </message>
    <message>
        <source>The payment was sent. The merchant answers:</source>
        <translation>付款已发送。商家答复：</translation>
    </message>
    <message>
        <source>The payment is made, so do not pay again. But the merchant may not have heard of it yet:</source>
        <translation>付款已完成，请勿再次付款。但商家可能尚未得知：</translation>
    </message>
    <message>
        <source>Payment</source>
        <translation>付款</translation>
    </message>
</context>
<context>
    <name>PeerTableModel</name>
    <message>
        <source>NodeId</source>
        <translation>节点 ID</translation>
    </message>
    <message>
        <source>Node/Service</source>
        <translation>节点/服务</translation>
    </message>
    <message>
        <source>User Agent</source>
        <translation>用户代理</translation>
    </message>
    <message>
        <source>Ping</source>
        <translation>延迟</translation>
    </message>
</context>
<context>
    <name>QObject</name>
    <message>
        <source>Kova Core</source>
        <translation>Kova Core</translation>
    </message>
    <message>
        <source>Error: %1</source>
        <translation>错误：%1</translation>
    </message>
    <message>
        <source>Error reading masternode configuration file: %1</source>
        <translation>读取主节点配置文件时出错：%1</translation>
    </message>
    <message>
        <source>%1 already exists.
Do you want to replace it?</source>
        <translation>%1 已存在。
要替换它吗？</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>No</source>
        <translation>否</translation>
    </message>
    <message>
        <source>%1 d</source>
        <translation>%1 天</translation>
    </message>
    <message>
        <source>%1 h</source>
        <translation>%1 小时</translation>
    </message>
    <message>
        <source>%1 m</source>
        <translation>%1 分</translation>
    </message>
    <message>
        <source>%1 s</source>
        <translation>%1 秒</translation>
    </message>
    <message>
        <source>None</source>
        <translation>无</translation>
    </message>
    <message>
        <source>N/A</source>
        <translation>无</translation>
    </message>
    <message>
        <source>%1 ms</source>
        <translation>%1 毫秒</translation>
    </message>
    <message numerus="yes">
        <source>%n second(s)</source>
        <translation>
            <numerusform>%n 秒</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n minute(s)</source>
        <translation>
            <numerusform>%n 分钟</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n hour(s)</source>
        <translation>
            <numerusform>%n 小时</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n day(s)</source>
        <translation>
            <numerusform>%n 天</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n week(s)</source>
        <translation>
            <numerusform>%n 周</numerusform>
        </translation>
    </message>
    <message>
        <source>%1 and %2</source>
        <translation>%1 %2</translation>
    </message>
    <message numerus="yes">
        <source>%n year(s)</source>
        <translation>
            <numerusform>%n 年</numerusform>
        </translation>
    </message>
    <message>
        <source>Amount</source>
        <translation>金额</translation>
    </message>
    <message>
        <source>Enter a Kova address (e.g. %1)</source>
        <translation>请输入 Kova 地址 (例如 %1)</translation>
    </message>
    <message>
        <source>Choose previously used address</source>
        <translation>选择以前用过的地址</translation>
    </message>
    <message>
        <source>Alt+A</source>
        <translation>Alt+A</translation>
    </message>
    <message>
        <source>Paste address from clipboard</source>
        <translation>从剪贴板粘贴地址</translation>
    </message>
    <message>
        <source>Alt+P</source>
        <translation>Alt+P</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>unknown</source>
        <translation>未知</translation>
    </message>
    <message>
        <source>The desktop found no program that opens %1.</source>
        <translation>桌面找不到可以打开 %1 的程序。</translation>
    </message>
    <message>
        <source>%1 does not exist.</source>
        <translation>%1 不存在。</translation>
    </message>
    <message>
        <source>This is no Kova address. Compare it with the original, or copy the whole address again.</source>
        <translation>这不是 Kova 地址。请与原地址核对，或重新复制完整的地址。</translation>
    </message>
    <message>
        <source>after a start without the options -walletbroadcast=0 and -blocksonly</source>
        <translation>在不带选项 -walletbroadcast=0 和 -blocksonly 重新启动后</translation>
    </message>
    <message>
        <source>once a peer takes it</source>
        <translation>在有节点接收后</translation>
    </message>
</context>
<context>
    <name>QRImageWidget</name>
    <message>
        <source>&amp;Save Image...</source>
        <translation>保存图片(&amp;S)...</translation>
    </message>
    <message>
        <source>&amp;Copy Image</source>
        <translation>复制图片(&amp;C)</translation>
    </message>
    <message>
        <source>Resulting URI too long, try to reduce the text for label / message.</source>
        <translation>生成的 URI 过长，请缩短标签或消息。</translation>
    </message>
    <message>
        <source>Error encoding URI into QR Code.</source>
        <translation>将 URI 编码为二维码时出错。</translation>
    </message>
    <message>
        <source>Save QR Code</source>
        <translation>保存二维码</translation>
    </message>
    <message>
        <source>PNG Image (*.png)</source>
        <translation>PNG 图片 (*.png)</translation>
    </message>
    <message>
        <source>The image could not be saved to %1.</source>
        <translation>无法将图片保存到 %1。</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
    <message>
        <source>The image was saved to %1.</source>
        <translation>图片已保存到 %1。</translation>
    </message>
</context>
<context>
    <name>QuenaryApplication</name>
    <message>
        <source>Kova Core has shut down but could not be started again.</source>
        <translation>Kova Core 已关闭，但无法重新启动。</translation>
    </message>
</context>
<context>
    <name>QuenaryGUI</name>
    <message>
        <source>No wallet has been loaded.</source>
        <translation>没有加载钱包。</translation>
    </message>
    <message>
        <source>A fatal error occurred. Kova Core can no longer continue safely and will quit.</source>
        <translation>发生致命错误。Kova Core 无法继续安全运行，即将退出。</translation>
    </message>
    <message>
        <source>Kova Core</source>
        <translation>Kova Core</translation>
    </message>
    <message>
        <source>Wallet</source>
        <translation>钱包</translation>
    </message>
    <message>
        <source>Node</source>
        <translation>节点</translation>
    </message>
    <message>
        <source>Tabs toolbar</source>
        <translation>页面工具栏</translation>
    </message>
    <message>
        <source>Kova Core client</source>
        <translation>Kova Core 客户端</translation>
    </message>
    <message>
        <source>Information</source>
        <translation>信息</translation>
    </message>
    <message>
        <source>Warning</source>
        <translation>警告</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>错误</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
    <message>
        <source>Abort</source>
        <translation>中止</translation>
    </message>
    <message>
        <source>Date: %1
</source>
        <translation>日期：%1
</translation>
    </message>
    <message>
        <source>Asset Name: %1
</source>
        <translation>资产名称：%1
</translation>
    </message>
    <message>
        <source>Amount: %1
</source>
        <translation>金额：%1
</translation>
    </message>
    <message>
        <source>Type: %1
</source>
        <translation>类型：%1
</translation>
    </message>
    <message>
        <source>Label: %1
</source>
        <translation>标签：%1
</translation>
    </message>
    <message>
        <source>Address: %1
</source>
        <translation>地址：%1
</translation>
    </message>
    <message>
        <source>Incoming transaction</source>
        <translation>收到交易</translation>
    </message>
    <message>
        <source>The wallet is disabled, so the payment link cannot be used.</source>
        <translation>钱包已禁用，无法使用此付款链接。</translation>
    </message>
    <message>
        <source>Outgoing transaction</source>
        <translation>转出交易</translation>
    </message>
</context>
<context>
    <name>RPCConsole</name>
    <message>
        <source>Decrease font size</source>
        <translation>缩小字体</translation>
    </message>
    <message>
        <source>Increase font size</source>
        <translation>放大字体</translation>
    </message>
    <message>
        <source>Clear console</source>
        <translation>清空控制台</translation>
    </message>
    <message>
        <source>Welcome to the Kova Core RPC console.</source>
        <translation>欢迎使用 Kova Core RPC 控制台。</translation>
    </message>
    <message>
        <source>Use up and down arrows to navigate history, and &lt;b&gt;Ctrl-L&lt;/b&gt; to clear screen.</source>
        <translation>用上下方向键浏览历史命令，按 &lt;b&gt;Ctrl-L&lt;/b&gt; 清屏。</translation>
    </message>
    <message>
        <source>Type &lt;b&gt;help&lt;/b&gt; for an overview of available commands.</source>
        <translation>输入 &lt;b&gt;help&lt;/b&gt; 查看可用的命令。</translation>
    </message>
    <message>
        <source>N/A</source>
        <translation>无</translation>
    </message>
    <message>
        <source>General</source>
        <translation>常规</translation>
    </message>
    <message>
        <source>Client name</source>
        <translation>客户端名称</translation>
    </message>
    <message>
        <source>Client version</source>
        <translation>客户端版本</translation>
    </message>
    <message>
        <source>User Agent</source>
        <translation>用户代理</translation>
    </message>
    <message>
        <source>Using BerkeleyDB version</source>
        <translation>BerkeleyDB 版本</translation>
    </message>
    <message>
        <source>Datadir</source>
        <translation>数据目录</translation>
    </message>
    <message>
        <source>Startup time</source>
        <translation>启动时间</translation>
    </message>
    <message>
        <source>Network</source>
        <translation>网络</translation>
    </message>
    <message>
        <source>Name</source>
        <translation>名称</translation>
    </message>
    <message>
        <source>Number of connections</source>
        <translation>连接数</translation>
    </message>
    <message>
        <source>Number of Masternodes</source>
        <translation>主节点数量</translation>
    </message>
    <message>
        <source>Block chain</source>
        <translation>区块链</translation>
    </message>
    <message>
        <source>Current number of blocks</source>
        <translation>当前区块数</translation>
    </message>
    <message>
        <source>Last block time</source>
        <translation>最新区块时间</translation>
    </message>
    <message>
        <source>Memory Pool</source>
        <translation>内存池</translation>
    </message>
    <message>
        <source>Current number of transactions</source>
        <translation>当前交易数</translation>
    </message>
    <message>
        <source>Memory usage</source>
        <translation>内存占用</translation>
    </message>
    <message>
        <source>&amp;Open</source>
        <translation>打开(&amp;O)</translation>
    </message>
    <message>
        <source>Open the Kova Core debug log file from the current data directory. This can take a few seconds for large log files.</source>
        <translation>打开当前数据目录中的 Kova Core 调试日志。日志较大时可能需要几秒钟。</translation>
    </message>
    <message>
        <source>Debug log file</source>
        <translation>调试日志文件</translation>
    </message>
    <message>
        <source>In:</source>
        <translation>传入：</translation>
    </message>
    <message>
        <source>Out:</source>
        <translation>传出：</translation>
    </message>
    <message>
        <source>Network activity disabled</source>
        <translation>网络活动已禁用</translation>
    </message>
    <message>
        <source>never</source>
        <translation>从未</translation>
    </message>
    <message>
        <source>Unknown</source>
        <translation>未知</translation>
    </message>
    <message>
        <source>Whitelisted</source>
        <translation>白名单</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>No</source>
        <translation>否</translation>
    </message>
    <message>
        <source>Direction</source>
        <translation>方向</translation>
    </message>
    <message>
        <source>Inbound</source>
        <translation>传入</translation>
    </message>
    <message>
        <source>Outbound</source>
        <translation>传出</translation>
    </message>
    <message>
        <source>Version</source>
        <translation>版本</translation>
    </message>
    <message>
        <source>Services</source>
        <translation>服务</translation>
    </message>
    <message>
        <source>Starting Block</source>
        <translation>起始区块</translation>
    </message>
    <message>
        <source>Synced Headers</source>
        <translation>已同步区块头</translation>
    </message>
    <message>
        <source>Synced Blocks</source>
        <translation>已同步区块</translation>
    </message>
    <message>
        <source>Ban Score</source>
        <translation>违规分数</translation>
    </message>
    <message>
        <source>Connection Time</source>
        <translation>连接时长</translation>
    </message>
    <message>
        <source>Last Send</source>
        <translation>最后发送</translation>
    </message>
    <message>
        <source>Last Receive</source>
        <translation>最后接收</translation>
    </message>
    <message>
        <source>Sent</source>
        <translation>已发送</translation>
    </message>
    <message>
        <source>Received</source>
        <translation>已接收</translation>
    </message>
    <message>
        <source>Ping Time</source>
        <translation>延迟</translation>
    </message>
    <message>
        <source>Ping Wait</source>
        <translation>Ping 等待</translation>
    </message>
    <message>
        <source>Min Ping</source>
        <translation>最小延迟</translation>
    </message>
    <message>
        <source>Time Offset</source>
        <translation>时间偏差</translation>
    </message>
    <message>
        <source>The duration of a currently outstanding ping.</source>
        <translation>当前尚未得到回应的 ping 已等待的时间。</translation>
    </message>
    <message>
        <source>(node id: %1)</source>
        <translation>(节点 ID：%1)</translation>
    </message>
    <message>
        <source>via %1</source>
        <translation>经由 %1</translation>
    </message>
    <message>
        <source>Select a peer to view detailed information.</source>
        <translation>选择一个节点以查看详细信息。</translation>
    </message>
    <message>
        <source>Banned peers</source>
        <translation>被禁止的节点</translation>
    </message>
    <message>
        <source>&amp;Disconnect</source>
        <translation>断开连接(&amp;D)</translation>
    </message>
    <message>
        <source>1 &amp;hour</source>
        <translation>1 小时(&amp;H)</translation>
    </message>
    <message>
        <source>1 &amp;day</source>
        <translation>1 天(&amp;D)</translation>
    </message>
    <message>
        <source>1 &amp;week</source>
        <translation>1 周(&amp;W)</translation>
    </message>
    <message>
        <source>1 &amp;year</source>
        <translation>1 年(&amp;Y)</translation>
    </message>
    <message>
        <source>Ban for</source>
        <translation>禁止</translation>
    </message>
    <message>
        <source>&amp;Unban</source>
        <translation>解除禁止(&amp;U)</translation>
    </message>
    <message>
        <source>Salvage wallet</source>
        <translation>抢救钱包</translation>
    </message>
    <message>
        <source>-salvagewallet: Attempt to recover private keys from a corrupt wallet.dat.</source>
        <translation>-salvagewallet：尝试从损坏的 wallet.dat 中恢复私钥。</translation>
    </message>
    <message>
        <source>Rescan blockchain files</source>
        <translation>重新扫描区块链</translation>
    </message>
    <message>
        <source>-rescan: Rescan the block chain for missing wallet transactions.</source>
        <translation>-rescan：重新扫描区块链，查找缺失的钱包交易。</translation>
    </message>
    <message>
        <source>Recover transactions 1</source>
        <translation>恢复交易 1</translation>
    </message>
    <message>
        <source>-zapwallettxes=1: Recover transactions from blockchain (keep meta-data, e.g. account owner).</source>
        <translation>-zapwallettxes=1：从区块链恢复交易 (保留账户所有者等元数据)。</translation>
    </message>
    <message>
        <source>Recover transactions 2</source>
        <translation>恢复交易 2</translation>
    </message>
    <message>
        <source>-zapwallettxes=2: Recover transactions from blockchain (drop meta-data).</source>
        <translation>-zapwallettxes=2：从区块链恢复交易 (丢弃元数据)。</translation>
    </message>
    <message>
        <source>Upgrade wallet format</source>
        <translation>升级钱包格式</translation>
    </message>
    <message>
        <source>-upgradewallet: Upgrade wallet to latest format on startup. (Note: this is NOT an update of the wallet itself!)</source>
        <translation>-upgradewallet：启动时将钱包升级到最新格式。(注意：这不是更新钱包程序本身！)</translation>
    </message>
    <message>
        <source>Rebuild index</source>
        <translation>重建索引</translation>
    </message>
    <message>
        <source>-reindex: Rebuild block chain index from current blk000??.dat files.</source>
        <translation>-reindex：根据现有的 blk000??.dat 文件重建区块链索引。</translation>
    </message>
    <message>
        <source>Wallet repair options.</source>
        <translation>钱包修复选项。</translation>
    </message>
    <message>
        <source>The buttons below will restart the wallet with command-line options to repair the wallet, fix issues with corrupt blockhain files or missing/obsolete transactions.</source>
        <translation>下面的按钮会带上命令行选项重启钱包，以修复钱包、损坏的区块链文件，或缺失、过时的交易。</translation>
    </message>
    <message>
        <source>Tools window</source>
        <translation>工具窗口</translation>
    </message>
    <message>
        <source>&amp;Information</source>
        <translation>信息(&amp;I)</translation>
    </message>
    <message>
        <source>&amp;Console</source>
        <translation>控制台(&amp;C)</translation>
    </message>
    <message>
        <source>&amp;Network Traffic</source>
        <translation>网络流量(&amp;N)</translation>
    </message>
    <message>
        <source>&amp;Peers</source>
        <translation>节点(&amp;P)</translation>
    </message>
    <message>
        <source>&amp;Wallet Repair</source>
        <translation>钱包修复(&amp;W)</translation>
    </message>
    <message>
        <source>&amp;Clear</source>
        <translation>清除(&amp;C)</translation>
    </message>
    <message>
        <source>Totals</source>
        <translation>总计</translation>
    </message>
    <message>
        <source>%1 GB</source>
        <translation>%1 GB</translation>
    </message>
    <message>
        <source>%1 MB</source>
        <translation>%1 MB</translation>
    </message>
    <message>
        <source>%1 KB</source>
        <translation>%1 KB</translation>
    </message>
    <message>
        <source>%1 B</source>
        <translation>%1 B</translation>
    </message>
    <message>
        <source>The whole block chain is read again, which can take hours. Until then you cannot pay. Nothing is lost.</source>
        <translation>将重新读取整个区块链，可能需要几个小时。在此之前您无法付款。不会丢失任何内容。</translation>
    </message>
    <message>
        <source>All transactions are deleted from the wallet and read again from the block chain, which can take hours. Those that no block holds yet are lost to the wallet, although others may still confirm them.</source>
        <translation>将从钱包中删除所有交易，再从区块链重新读取，可能需要几个小时。尚未写入区块的交易会从钱包中丢失，但其他人仍可能确认它们。</translation>
    </message>
    <message>
        <source>The comments of all payments and the requests of merchants are lost for good. All transactions are deleted from the wallet and read again from the block chain, which can take hours. Those that no block holds yet are lost to the wallet, although others may still confirm them.</source>
        <translation>所有付款的备注和商家的付款请求将永久丢失。将从钱包中删除所有交易，再从区块链重新读取，可能需要几个小时。尚未写入区块的交易会从钱包中丢失，但其他人仍可能确认它们。</translation>
    </message>
    <message>
        <source>Older versions of the program can then no longer open the wallet, and there is no way back but an older backup.</source>
        <translation>此后旧版本的程序无法再打开此钱包，除了使用旧备份之外没有办法恢复。</translation>
    </message>
    <message>
        <source>All blocks are checked again, which can take many hours. Until then the balances are wrong and you cannot pay. Nothing is lost.</source>
        <translation>将重新检查所有区块，可能需要很多个小时。在此之前余额不正确，您也无法付款。不会丢失任何内容。</translation>
    </message>
    <message>
        <source>The program restarts for this repair.</source>
        <translation>程序将重新启动以进行此修复。</translation>
    </message>
    <message>
        <source>Do you want to proceed?</source>
        <translation>要继续吗？</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>Needs no button: the program does this by itself when it starts with a damaged wallet.</source>
        <translation>无需按钮：程序启动时若发现钱包已损坏，会自动进行此操作。</translation>
    </message>
</context>
<context>
    <name>ReceiveCoinsDialog</name>
    <message>
        <source>An optional label to associate with the new receiving address.</source>
        <translation>新收款地址的标签 (可选)。</translation>
    </message>
    <message>
        <source>Maximum 30 characters</source>
        <translation>最多 30 字节 (每个汉字占 3 字节)</translation>
    </message>
    <message>
        <source>An optional amount to request. Leave this empty or zero to not request a specific amount.</source>
        <translation>请求的金额 (可选)。留空或填零表示不指定金额。</translation>
    </message>
    <message>
        <source>An optional message to attach to the payment request, which will be displayed when the request is opened.&lt;br&gt;Note: The message will not be sent with the payment over the Kova network.</source>
        <translation>附在付款请求上的消息 (可选)，打开请求时会显示。&lt;br&gt;注意：该消息不会随付款在 Kova 网络上发送。</translation>
    </message>
    <message>
        <source>Maximum 150 characters</source>
        <translation>最多 150 字节 (每个汉字占 3 字节)</translation>
    </message>
    <message>
        <source>Reuse one of the previously used receiving addresses.&lt;br&gt;Reusing addresses has security and privacy issues.&lt;br&gt;Do not use this unless re-generating a payment request made before.</source>
        <translation>重复使用以前的收款地址。&lt;br&gt;重复使用地址存在安全和隐私问题。&lt;br&gt;除非要重新生成以前的付款请求，否则请勿使用。</translation>
    </message>
    <message>
        <source>R&amp;euse an existing receiving address (not recommended)</source>
        <translation>重复使用已有的收款地址 (不推荐)(&amp;E)</translation>
    </message>
    <message>
        <source>Request Quicklock</source>
        <translation>请求闪锁</translation>
    </message>
    <message>
        <source>Use this form to request payments. All fields are &lt;b&gt;optional&lt;/b&gt;.</source>
        <translation>使用此表单请求付款。所有字段都是&lt;b&gt;可选的&lt;/b&gt;。</translation>
    </message>
    <message>
        <source>Assets</source>
        <translation>资产：</translation>
    </message>
    <message>
        <source>&amp;Label:</source>
        <translation>标签(&amp;L)：</translation>
    </message>
    <message>
        <source>&amp;Amount:</source>
        <translation>金额(&amp;A)：</translation>
    </message>
    <message>
        <source>&amp;Message:</source>
        <translation>消息(&amp;M)：</translation>
    </message>
    <message>
        <source>An optional message to attach to the payment request, which will be displayed when the request is opened. Note: The message will not be sent with the payment over the Kova network.</source>
        <translation>附在付款请求上的消息 (可选)，打开请求时会显示。注意：该消息不会随付款在 Kova 网络上发送。</translation>
    </message>
    <message>
        <source>&amp;Request payment</source>
        <translation>请求付款(&amp;R)</translation>
    </message>
    <message>
        <source>Clear</source>
        <translation>清除</translation>
    </message>
    <message>
        <source>Clear all fields of the form.</source>
        <translation>清除表单的所有字段。</translation>
    </message>
    <message>
        <source>Receive</source>
        <translation>接收</translation>
    </message>
</context>
<context>
    <name>ReceiveRequestDialog</name>
    <message>
        <source>QR Code</source>
        <translation>二维码</translation>
    </message>
    <message>
        <source>Copy &amp;URI</source>
        <translation>复制 URI(&amp;U)</translation>
    </message>
    <message>
        <source>Copy &amp;Address</source>
        <translation>复制地址(&amp;A)</translation>
    </message>
    <message>
        <source>&amp;Save Image...</source>
        <translation>保存图片(&amp;S)...</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>关闭</translation>
    </message>
    <message>
        <source>Request payment to %1</source>
        <translation>请求付款给 %1</translation>
    </message>
    <message>
        <source>Payment information</source>
        <translation>付款信息</translation>
    </message>
    <message>
        <source>URI</source>
        <translation>URI</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>地址</translation>
    </message>
    <message>
        <source>Amount</source>
        <translation>金额</translation>
    </message>
    <message>
        <source>Label</source>
        <translation>标签</translation>
    </message>
    <message>
        <source>Message</source>
        <translation>消息</translation>
    </message>
    <message>
        <source>Quicklock</source>
        <translation>闪锁</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>No</source>
        <translation>否</translation>
    </message>
    <message>
        <source>Currency</source>
        <translation>币种</translation>
    </message>
</context>
<context>
    <name>RecentRequestsTableModel</name>
    <message>
        <source>(no label)</source>
        <translation>(无标签)</translation>
    </message>
    <message>
        <source>(no message)</source>
        <translation>(无消息)</translation>
    </message>
    <message>
        <source>(no amount)</source>
        <translation>(无金额)</translation>
    </message>
    <message>
        <source>Date</source>
        <translation>日期</translation>
    </message>
    <message>
        <source>Label</source>
        <translation>标签</translation>
    </message>
    <message>
        <source>Message</source>
        <translation>消息</translation>
    </message>
    <message>
        <source>Amount</source>
        <translation>金额</translation>
    </message>
</context>
<context>
    <name>RecordFilterBar</name>
    <message>
        <source>Show all rows, only those with a watch-only address, or only the others</source>
        <translation>显示所有行、仅显示涉及观察地址的行，或仅显示其余的行</translation>
    </message>
    <message>
        <source>All</source>
        <translation>全部</translation>
    </message>
    <message>
        <source>Today</source>
        <translation>今天</translation>
    </message>
    <message>
        <source>This week</source>
        <translation>本周</translation>
    </message>
    <message>
        <source>This month</source>
        <translation>本月</translation>
    </message>
    <message>
        <source>Last month</source>
        <translation>上月</translation>
    </message>
    <message>
        <source>This year</source>
        <translation>今年</translation>
    </message>
    <message>
        <source>Range...</source>
        <translation>范围...</translation>
    </message>
    <message>
        <source>Enter address or label to search</source>
        <translation>输入地址或标签进行搜索</translation>
    </message>
    <message>
        <source>Enter assets name to search</source>
        <translation>输入资产名称进行搜索</translation>
    </message>
    <message>
        <source>Enter application name to search</source>
        <translation>输入应用名称进行搜索</translation>
    </message>
    <message>
        <source>Enter application id to search</source>
        <translation>输入应用 ID 进行搜索</translation>
    </message>
    <message>
        <source>Enter manager address to search</source>
        <translation>输入管理员地址进行搜索</translation>
    </message>
    <message>
        <source>Min amount</source>
        <translation>最小金额</translation>
    </message>
    <message>
        <source>Range:</source>
        <translation>范围：</translation>
    </message>
    <message>
        <source>to</source>
        <translation>至</translation>
    </message>
    <message>
        <source>unreasonable date range</source>
        <translation>日期范围不合理</translation>
    </message>
    <message>
        <source>Start date cannot be later than the end date.</source>
        <translation>开始日期不能晚于结束日期。</translation>
    </message>
    <message>
        <source>End date cannot be earlier than start date.</source>
        <translation>结束日期不能早于开始日期。</translation>
    </message>
</context>
<context>
    <name>RecordTable</name>
    <message>
        <source>Mined</source>
        <translation>挖矿所得</translation>
    </message>
    <message>
        <source>Sent to</source>
        <translation>付款</translation>
    </message>
    <message>
        <source>Received with</source>
        <translation>收款</translation>
    </message>
    <message>
        <source>Mixwell Denominate</source>
        <translation>混维面额混合</translation>
    </message>
    <message>
        <source>Mixwell Collateral Payment</source>
        <translation>混维支付抵押金</translation>
    </message>
    <message>
        <source>Mixwell Make Collateral Inputs</source>
        <translation>混维创建抵押输入</translation>
    </message>
    <message>
        <source>Mixwell Create Denominations</source>
        <translation>混维创建面额</translation>
    </message>
    <message>
        <source>Mixwell</source>
        <translation>混维</translation>
    </message>
    <message>
        <source>First Distribute</source>
        <translation>首次发行</translation>
    </message>
    <message>
        <source>Add Distribute</source>
        <translation>追加发行</translation>
    </message>
    <message>
        <source>Transaction status. Hover over this field to show number of confirmations.</source>
        <translation>交易状态。将鼠标悬停于此可显示确认数。</translation>
    </message>
    <message>
        <source>Whether or not a watch-only address is involved in this transaction.</source>
        <translation>此交易是否涉及观察地址。</translation>
    </message>
    <message>
        <source>Date</source>
        <translation>日期</translation>
    </message>
    <message>
        <source>Date and time that the transaction was received.</source>
        <translation>收到交易的日期和时间。</translation>
    </message>
    <message>
        <source>Type</source>
        <translation>类型</translation>
    </message>
    <message>
        <source>Type of transaction.</source>
        <translation>交易类型。</translation>
    </message>
    <message>
        <source>Address / Label</source>
        <translation>地址 / 标签</translation>
    </message>
    <message>
        <source>User-defined intent/purpose of the transaction.</source>
        <translation>用户为这笔交易定义的用途。</translation>
    </message>
    <message>
        <source>Assets name</source>
        <translation>资产名称</translation>
    </message>
    <message>
        <source>Amount removed from or added to balance.</source>
        <translation>从余额中扣除或计入余额的金额。</translation>
    </message>
    <message>
        <source>Locked transaction status. Hover over this field to show number of confirmations.</source>
        <translation>锁定交易的状态。将鼠标悬停于此可显示确认数。</translation>
    </message>
    <message>
        <source>Whether or not a watch-only address is involved in this locked transaction.</source>
        <translation>此锁定交易是否涉及观察地址。</translation>
    </message>
    <message>
        <source>Date and time that the locked transaction was received.</source>
        <translation>收到锁定交易的日期和时间。</translation>
    </message>
    <message>
        <source>Type of locked transaction.</source>
        <translation>锁定交易的类型。</translation>
    </message>
    <message>
        <source>User-defined intent/purpose of the locked transaction.</source>
        <translation>用户为这笔锁定交易定义的用途。</translation>
    </message>
    <message>
        <source>Locked Month</source>
        <translation>锁定月数</translation>
    </message>
    <message>
        <source>Locked month of transaction.</source>
        <translation>交易锁定的月数。</translation>
    </message>
    <message>
        <source>Unlocked Height</source>
        <translation>解锁高度</translation>
    </message>
    <message>
        <source>Unlocked height of transaction.</source>
        <translation>交易解锁的区块高度。</translation>
    </message>
    <message>
        <source>Locked Status</source>
        <translation>锁定状态</translation>
    </message>
    <message>
        <source>Current locked status: locking or unlocked.</source>
        <translation>当前的锁定状态：锁定中或已解锁。</translation>
    </message>
    <message>
        <source>Amount removed from or added to locked balance.</source>
        <translation>从锁定余额中扣除或计入锁定余额的金额。</translation>
    </message>
    <message>
        <source>Date and time that the candy was received.</source>
        <translation>收到糖果的日期和时间。</translation>
    </message>
    <message>
        <source>The Assets name of the candy.</source>
        <translation>糖果所属资产的名称。</translation>
    </message>
    <message>
        <source>User-defined intent/purpose of the candy receive.</source>
        <translation>用户为这次糖果领取定义的用途。</translation>
    </message>
    <message>
        <source>Assets amount</source>
        <translation>资产数量</translation>
    </message>
    <message>
        <source>Date and time that the assets was distributed.</source>
        <translation>资产发行的日期和时间。</translation>
    </message>
    <message>
        <source>Assets name of distribute.</source>
        <translation>所发行资产的名称。</translation>
    </message>
    <message>
        <source>Type of assets distribute.</source>
        <translation>资产发行的类型。</translation>
    </message>
    <message>
        <source>User-defined intent/purpose of the assets distribute.</source>
        <translation>用户为这次资产发行定义的用途。</translation>
    </message>
    <message>
        <source>Date and time that the application was registed.</source>
        <translation>应用注册的日期和时间。</translation>
    </message>
    <message>
        <source>Application Name</source>
        <translation>应用名称</translation>
    </message>
    <message>
        <source>Application Name of assets regist.</source>
        <translation>所注册应用的名称。</translation>
    </message>
    <message>
        <source>Application ID</source>
        <translation>应用 ID</translation>
    </message>
    <message>
        <source>Application ID of assets regist.</source>
        <translation>所注册应用的 ID。</translation>
    </message>
    <message>
        <source>Manager Address</source>
        <translation>管理员地址</translation>
    </message>
    <message>
        <source>Manager address of assets regist.</source>
        <translation>所注册应用的管理员地址。</translation>
    </message>
    <message>
        <source>All</source>
        <translation>全部</translation>
    </message>
    <message>
        <source>Most Common</source>
        <translation>最常用</translation>
    </message>
    <message>
        <source>To yourself</source>
        <translation>付给自己</translation>
    </message>
    <message>
        <source>Other</source>
        <translation>其他</translation>
    </message>
    <message>
        <source>Export Transaction History</source>
        <translation>导出交易记录</translation>
    </message>
    <message>
        <source>The transaction history was successfully saved to %1.</source>
        <translation>交易记录已保存到 %1。</translation>
    </message>
    <message>
        <source>There was an error trying to save the transaction history to %1.</source>
        <translation>将交易记录保存到 %1 时出错。</translation>
    </message>
    <message>
        <source>Label</source>
        <translation>标签</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>地址</translation>
    </message>
    <message>
        <source>Asset Name</source>
        <translation>资产名称</translation>
    </message>
    <message>
        <source>Export Locked Transaction History</source>
        <translation>导出锁定交易记录</translation>
    </message>
    <message>
        <source>The locked transaction history was successfully saved to %1.</source>
        <translation>锁定交易记录已保存到 %1。</translation>
    </message>
    <message>
        <source>There was an error trying to save the locked transaction history to %1.</source>
        <translation>将锁定交易记录保存到 %1 时出错。</translation>
    </message>
    <message>
        <source>Export Get Candy History</source>
        <translation>导出糖果领取记录</translation>
    </message>
    <message>
        <source>The get candy history was successfully saved to %1.</source>
        <translation>糖果领取记录已保存到 %1。</translation>
    </message>
    <message>
        <source>There was an error trying to save the get candy history to %1.</source>
        <translation>将糖果领取记录保存到 %1 时出错。</translation>
    </message>
    <message>
        <source>Copy asset ID</source>
        <translation>复制资产 ID</translation>
    </message>
    <message>
        <source>Export Assets Distribute History</source>
        <translation>导出资产发行记录</translation>
    </message>
    <message>
        <source>The assets distribute history was successfully saved to %1.</source>
        <translation>资产发行记录已保存到 %1。</translation>
    </message>
    <message>
        <source>There was an error trying to save the assets distribute history to %1.</source>
        <translation>将资产发行记录保存到 %1 时出错。</translation>
    </message>
    <message>
        <source>Copy application name</source>
        <translation>复制应用名称</translation>
    </message>
    <message>
        <source>Copy application ID</source>
        <translation>复制应用 ID</translation>
    </message>
    <message>
        <source>Export Application Registry History</source>
        <translation>导出应用注册记录</translation>
    </message>
    <message>
        <source>The Application registry history was successfully saved to %1.</source>
        <translation>应用注册记录已保存到 %1。</translation>
    </message>
    <message>
        <source>There was an error trying to save the Application registry history to %1.</source>
        <translation>将应用注册记录保存到 %1 时出错。</translation>
    </message>
    <message>
        <source>Admin Address</source>
        <translation>管理员地址</translation>
    </message>
    <message>
        <source>Confirmed</source>
        <translation>已确认</translation>
    </message>
    <message>
        <source>Watch-only</source>
        <translation>观察地址</translation>
    </message>
    <message>
        <source>Copy amount</source>
        <translation>复制金额</translation>
    </message>
    <message>
        <source>Copy asset name</source>
        <translation>复制资产名称</translation>
    </message>
    <message>
        <source>Locked Month</source>
        <comment>exported</comment>
        <translation>锁定月数</translation>
    </message>
    <message>
        <source>Unlocked Height</source>
        <comment>exported</comment>
        <translation>解锁高度</translation>
    </message>
    <message>
        <source>Locked Status</source>
        <comment>exported</comment>
        <translation>锁定状态</translation>
    </message>
</context>
<context>
    <name>RecordView</name>
    <message>
        <source>Copy address</source>
        <translation>复制地址</translation>
    </message>
    <message>
        <source>Copy label</source>
        <translation>复制标签</translation>
    </message>
    <message>
        <source>Copy transaction ID</source>
        <translation>复制交易 ID</translation>
    </message>
    <message>
        <source>Copy raw transaction</source>
        <translation>复制原始交易</translation>
    </message>
    <message>
        <source>Copy full transaction details</source>
        <translation>复制完整的交易详情</translation>
    </message>
    <message>
        <source>Show transaction details</source>
        <translation>显示交易详情</translation>
    </message>
    <message>
        <source>Abandon transaction</source>
        <translation>放弃交易</translation>
    </message>
    <message>
        <source>Edit label</source>
        <translation>编辑标签</translation>
    </message>
    <message>
        <source>Comma separated file (*.csv)</source>
        <translation>逗号分隔文件 (*.csv)</translation>
    </message>
    <message>
        <source>Exporting Successful</source>
        <translation>导出成功</translation>
    </message>
    <message>
        <source>Exporting Failed</source>
        <translation>导出失败</translation>
    </message>
    <message>
        <source>Transaction ID</source>
        <translation>交易 ID</translation>
    </message>
    <message>
        <source>Do you want to abandon this transaction?</source>
        <translation>要放弃这笔交易吗？</translation>
    </message>
    <message>
        <source>Its coins can then be spent again. But others may still hold it and confirm it later: whoever has been paid anew by then is paid twice.</source>
        <translation>此后可以再次花费其中的币。但其他人可能仍保留着这笔交易，并在以后确认它：如果那时您已重新付款，对方就会收到两次付款。</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>The transaction was not abandoned: it has been sent or confirmed meanwhile, or there is no room on the disk to note it.</source>
        <translation>交易未被放弃：它在此期间已发出或得到确认，或者磁盘没有足够的空间来记录。</translation>
    </message>
</context>
<context>
    <name>RequestHistory</name>
    <message>
        <source>Show</source>
        <translation>显示</translation>
    </message>
    <message>
        <source>Show the selected request (does the same as double clicking an entry)</source>
        <translation>显示选中的请求 (与双击条目相同)</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>移除</translation>
    </message>
    <message>
        <source>Remove the selected entries from the list</source>
        <translation>从列表中移除选中的条目</translation>
    </message>
    <message>
        <source>Requested payments history</source>
        <translation>付款请求记录</translation>
    </message>
    <message>
        <source>Copy URI</source>
        <translation>复制 URI</translation>
    </message>
    <message>
        <source>Copy label</source>
        <translation>复制标签</translation>
    </message>
    <message>
        <source>Copy message</source>
        <translation>复制消息</translation>
    </message>
    <message>
        <source>Copy amount</source>
        <translation>复制金额</translation>
    </message>
    <message>
        <source>This wallet cannot spend what is paid to the address of the request. Remove it, and make a new one.</source>
        <translation>此钱包无法花费支付到该请求地址的款项。请删除该请求，并新建一个。</translation>
    </message>
    <message>
        <source>Remove requests</source>
        <translation>移除付款请求</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message numerus="yes">
        <source>Remove %n request(s) from the list? What is paid for them still arrives.</source>
        <translation>
            <numerusform>要从列表中移除 %n 个付款请求吗？为其支付的款项仍会到账。</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>SendCoinsDialog</name>
    <message>
        <source>Send Coins</source>
        <translation>付款</translation>
    </message>
    <message>
        <source>Assets</source>
        <translation>资产：</translation>
    </message>
    <message>
        <source>S&amp;end</source>
        <translation>发送(&amp;E)</translation>
    </message>
    <message>
        <source>Confirm the send action</source>
        <translation>确认发送</translation>
    </message>
    <message>
        <source>Clear &amp;All</source>
        <translation>全部清除(&amp;A)</translation>
    </message>
    <message>
        <source>Clear all fields of the form.</source>
        <translation>清除表单的所有字段。</translation>
    </message>
    <message>
        <source>Add &amp;Recipient</source>
        <translation>添加收款人(&amp;R)</translation>
    </message>
    <message>
        <source>Send to multiple recipients at once</source>
        <translation>一次向多个收款人付款</translation>
    </message>
    <message>
        <source>Mixwell</source>
        <translation>混维</translation>
    </message>
    <message>
        <source>Quicklock</source>
        <translation>闪锁</translation>
    </message>
    <message>
        <source>Balance:</source>
        <translation>余额：</translation>
    </message>
    <message>
        <source>Kova Core</source>
        <translation>Kova Core</translation>
    </message>
    <message>
        <source>Can not use Mixwell or Quicklock if you create locked transaction</source>
        <translation>创建锁定交易时不能使用混维或闪锁</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>Confirm send coins</source>
        <translation>确认付款</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>The link asks for a payment in %1, but the form holds one in %2. One payment cannot do both.

Empty the form and take the link? With Cancel the form stays as it is, and you can open the link again later.</source>
        <translation>此链接要求以 %1 付款，但表单中是以 %2 付款。一次付款无法同时使用两者。

要清空表单并采用此链接吗？选择“取消”则表单保持不变，您可以稍后再打开此链接。</translation>
    </message>
    <message>
        <source>The payment leaves %1. The page Transactions shows when it has been sent.</source>
        <translation>付款将%1发出。“交易记录”页面会显示它是否已发送。</translation>
    </message>
</context>
<context>
    <name>SendCoinsEntry</name>
    <message>
        <source>This is an unauthenticated payment request.</source>
        <translation>这是未经认证的付款请求。</translation>
    </message>
    <message>
        <source>This is an authenticated payment request.</source>
        <translation>这是经过认证的付款请求。</translation>
    </message>
    <message>
        <source>The Kova address to send the payment to</source>
        <translation>收款方的 Kova 地址</translation>
    </message>
    <message>
        <source>The Kova amount to send</source>
        <translation>要发送的 Kova 金额</translation>
    </message>
    <message>
        <source>&amp;Locked Month:</source>
        <translation>锁定月数(&amp;L)：</translation>
    </message>
    <message>
        <source>The fee will be deducted from the amount being sent. The recipient will receive a lower amount of Kova than you enter in the amount field. If multiple recipients are selected, the fee is split equally.</source>
        <translation>手续费将从发送的金额中扣除，收款人收到的 Kova 会少于您输入的金额。如果选择了多个收款人，手续费由他们平均分担。</translation>
    </message>
    <message>
        <source>S&amp;ubtract fee from amount</source>
        <translation>从金额中扣除手续费(&amp;U)</translation>
    </message>
    <message>
        <source>Enter a label for this address to add it to the list of used addresses</source>
        <translation>为此地址输入标签，将其加入用过的地址列表</translation>
    </message>
    <message>
        <source>Enter a label for this address to add it to your address book</source>
        <translation>为此地址输入标签，将其加入地址簿</translation>
    </message>
    <message>
        <source>The memo content will be written into the block chain, which everyone can see</source>
        <translation>备注内容将写入区块链，所有人都能看到</translation>
    </message>
    <message>
        <source>&amp;Message:</source>
        <translation>消息(&amp;M)：</translation>
    </message>
    <message>
        <source>Pay &amp;To:</source>
        <translation>付给(&amp;T)：</translation>
    </message>
    <message>
        <source>&amp;Label:</source>
        <translation>标签(&amp;L)：</translation>
    </message>
    <message>
        <source>A&amp;mount:</source>
        <translation>金额(&amp;M)：</translation>
    </message>
    <message>
        <source>Memo:</source>
        <translation>备注：</translation>
    </message>
    <message>
        <source>Pay To:</source>
        <translation>付给：</translation>
    </message>
    <message>
        <source>Remove this entry</source>
        <translation>移除此条目</translation>
    </message>
    <message>
        <source>The recipient can spend the coins only when these months are over. Nothing frees them earlier.</source>
        <translation>收款人要等这些月份过后才能花费这些币，没有办法提前解锁。</translation>
    </message>
    <message>
        <source>Lo&amp;ck the coins</source>
        <translation>锁定这些币(&amp;C)</translation>
    </message>
    <message>
        <source>The network passes on no amount as small as this.</source>
        <translation>金额太小，网络不会转发。</translation>
    </message>
    <message>
        <source>Enter the amount that you want to pay.</source>
        <translation>请输入要支付的金额。</translation>
    </message>
    <message>
        <source>The locked month of transaction</source>
        <translation>交易锁定的月数</translation>
    </message>
</context>
<context>
    <name>SendTexts</name>
    <message>
        <source>using</source>
        <translation>使用</translation>
    </message>
    <message>
        <source>anonymous funds</source>
        <translation>匿名资金</translation>
    </message>
    <message>
        <source>any available funds (not anonymous)</source>
        <translation>任何可用资金 (非匿名)</translation>
    </message>
    <message>
        <source>and Quicklock</source>
        <translation>和闪锁</translation>
    </message>
    <message>
        <source>%1 to %2</source>
        <translation>%1 付给 %2</translation>
    </message>
    <message>
        <source>(mixwell requires this amount to be rounded up to the nearest %1).</source>
        <translation>(混维要求将此金额向上取整到 %1 的整数倍)。</translation>
    </message>
    <message>
        <source>are added as transaction fee</source>
        <translation>作为交易手续费另行支付</translation>
    </message>
    <message>
        <source>Total Amount = &lt;b&gt;%1 %2&lt;/b&gt;&lt;br /&gt;</source>
        <translation>总金额 = &lt;b&gt;%1 %2&lt;/b&gt;&lt;br /&gt;</translation>
    </message>
    <message>
        <source>Total Amount = &lt;b&gt;%1&lt;/b&gt;&lt;br /&gt;= %2</source>
        <translation>总金额 = &lt;b&gt;%1&lt;/b&gt;&lt;br /&gt;= %2</translation>
    </message>
    <message>
        <source>Are you sure you want to send?</source>
        <translation>确定要发送吗？</translation>
    </message>
    <message>
        <source>&lt;b&gt;(%1 of %2 entries displayed)&lt;/b&gt;</source>
        <translation>&lt;b&gt;(已显示 %2 个条目中的 %1 个)&lt;/b&gt;</translation>
    </message>
    <message>
        <source>The amount to pay must be larger than 0.</source>
        <translation>付款金额必须大于 0。</translation>
    </message>
    <message>
        <source>The recipient address is not valid. Please recheck.</source>
        <translation>收款地址无效，请重新检查。</translation>
    </message>
    <message>
        <source>The amount exceeds your balance.</source>
        <translation>金额超过了您的余额。</translation>
    </message>
    <message>
        <source>The total exceeds your balance when the %1 transaction fee is included.</source>
        <translation>计入 %1 的交易手续费后，总额超过了您的余额。</translation>
    </message>
    <message>
        <source>Duplicate address found: addresses should only be used once each.</source>
        <translation>发现重复的地址：每个地址只能使用一次。</translation>
    </message>
    <message>
        <source>Transaction creation failed!</source>
        <translation>创建交易失败！</translation>
    </message>
    <message>
        <source>The transaction was rejected! This might happen if some of the coins in your wallet were already spent, such as if you used a copy of wallet.dat and coins were spent in the copy but not marked as spent here.</source>
        <translation>交易被拒绝！如果钱包中的一些币已被花费，就可能出现这种情况，例如您用 wallet.dat 的副本花费了这些币，而这里尚未将其标记为已花费。</translation>
    </message>
    <message>
        <source>A fee higher than %1 is considered an absurdly high fee.</source>
        <translation>高于 %1 的手续费被视为过高。</translation>
    </message>
    <message>
        <source>Payment request expired.</source>
        <translation>付款请求已过期。</translation>
    </message>
    <message>
        <source>Wallet unavailable.</source>
        <translation>钱包不可用。</translation>
    </message>
    <message>
        <source>Invalid receiver&apos;s address.</source>
        <translation>无效的收款地址。</translation>
    </message>
    <message>
        <source>Get asset id fail.</source>
        <translation>无法获取资产 ID。</translation>
    </message>
    <message>
        <source>Invalid asset id.</source>
        <translation>无效的资产 ID。</translation>
    </message>
    <message>
        <source>Non-existent asset id.</source>
        <translation>资产 ID 不存在。</translation>
    </message>
    <message>
        <source>Amount out of range.</source>
        <translation>金额超出范围。</translation>
    </message>
    <message>
        <source>Invalid asset amount.</source>
        <translation>无效的资产数量。</translation>
    </message>
    <message>
        <source>Invalid locked month (min: 1, max: 120).</source>
        <translation>无效的锁定月数 (最少 1，最多 120)。</translation>
    </message>
    <message>
        <source>Invalid remarks.</source>
        <translation>无效的备注。</translation>
    </message>
    <message>
        <source>Please enter the wallet passphrase with walletpassphrase first.</source>
        <translation>请先解锁钱包。</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled.</source>
        <translation>点对点功能缺失或已禁用。</translation>
    </message>
    <message>
        <source>Insufficient KOVA funds.</source>
        <translation>KOVA 余额不足。</translation>
    </message>
    <message>
        <source>Insufficient asset funds.</source>
        <translation>资产余额不足。</translation>
    </message>
    <message>
        <source>This asset transaction create fail!</source>
        <translation>创建资产交易失败！</translation>
    </message>
    <message>
        <source>The transaction was rejected! The transaction (partial) amount has been sealed.</source>
        <translation>交易被拒绝！该交易的 (部分) 金额已被封存。</translation>
    </message>
    <message numerus="yes">
        <source>Locked for %n month(s). Nothing frees it earlier.</source>
        <translation>
            <numerusform>锁定 %n 个月，没有办法提前解锁。</numerusform>
        </translation>
    </message>
    <message>
        <source>Memo that everybody can read for ever:</source>
        <translation>任何人永远都能读到的备注：</translation>
    </message>
    <message>
        <source>The name comes from the link. Your address book has it for another address:</source>
        <translation>此名称来自链接。在您的地址簿中，它属于另一个地址：</translation>
    </message>
    <message>
        <source>The payment was not sent, because the wallet does not know the newest blocks of the network yet. You can send it as soon as the wallet is up to date, which needs a connection to the network.</source>
        <translation>付款未发送，因为钱包尚未获得网络的最新区块。钱包同步到最新后即可发送，这需要连接到网络。</translation>
    </message>
    <message>
        <source>You pay in %1.</source>
        <translation>您用%1付款。</translation>
    </message>
</context>
<context>
    <name>ShutdownWindow</name>
    <message>
        <source>Kova Core is shutting down...</source>
        <translation>Kova Core 正在关闭...</translation>
    </message>
    <message>
        <source>Do not shut down the computer until this window disappears.</source>
        <translation>在此窗口消失之前，请勿关闭计算机。</translation>
    </message>
</context>
<context>
    <name>SignVerifyMessageDialog</name>
    <message>
        <source>Signatures - Sign / Verify a Message</source>
        <translation>签名 - 签名 / 验证消息</translation>
    </message>
    <message>
        <source>&amp;Sign Message</source>
        <translation>签名消息(&amp;S)</translation>
    </message>
    <message>
        <source>&amp;Verify Message</source>
        <translation>验证消息(&amp;V)</translation>
    </message>
    <message>
        <source>You can sign messages/agreements with your addresses to prove you can receive Kova sent to them. Be careful not to sign anything vague or random, as phishing attacks may try to trick you into signing your identity over to them. Only sign fully-detailed statements you agree to.</source>
        <translation>您可以用自己的地址为消息或协议签名，以证明您能收到发往该地址的 Kova。请勿为含糊或随机的内容签名，钓鱼攻击可能借此骗取您的身份。只为您同意的、内容完整的声明签名。</translation>
    </message>
    <message>
        <source>The Kova address to sign the message with</source>
        <translation>用于为消息签名的 Kova 地址</translation>
    </message>
    <message>
        <source>Enter the message you want to sign here</source>
        <translation>在此输入要签名的消息</translation>
    </message>
    <message>
        <source>Message to be signed</source>
        <translation>要签名的消息</translation>
    </message>
    <message>
        <source>Click &quot;Sign Message&quot; to generate signature</source>
        <translation>单击“签名消息”以生成签名</translation>
    </message>
    <message>
        <source>Copy the current signature to the system clipboard</source>
        <translation>将当前签名复制到剪贴板</translation>
    </message>
    <message>
        <source>Signature</source>
        <translation>签名</translation>
    </message>
    <message>
        <source>Sign &amp;Message</source>
        <translation>签名消息(&amp;M)</translation>
    </message>
    <message>
        <source>Sign the message to prove you own this Kova address</source>
        <translation>为消息签名，以证明您拥有此 Kova 地址</translation>
    </message>
    <message>
        <source>Clear &amp;All</source>
        <translation>全部清除(&amp;A)</translation>
    </message>
    <message>
        <source>Reset all sign message fields</source>
        <translation>清除签名消息的所有字段</translation>
    </message>
    <message>
        <source>Enter the receiver&apos;s address, message (ensure you copy line breaks, spaces, tabs, etc. exactly) and signature below to verify the message. Be careful not to read more into the signature than what is in the signed message itself, to avoid being tricked by a man-in-the-middle attack. Note that this only proves the signing party receives with the address, it cannot prove sendership of any transaction!</source>
        <translation>请在下面输入收款人的地址、消息 (换行、空格、制表符等必须完全一致) 和签名以验证消息。请勿从签名中推断出消息本身之外的含义，以免遭受中间人攻击。请注意，这只能证明签名方用该地址收款，不能证明任何交易的发送者！</translation>
    </message>
    <message>
        <source>The Kova address the message was signed with</source>
        <translation>为消息签名的 Kova 地址</translation>
    </message>
    <message>
        <source>Input message</source>
        <translation>输入消息</translation>
    </message>
    <message>
        <source>Input signature</source>
        <translation>输入签名</translation>
    </message>
    <message>
        <source>Verify &amp;Message</source>
        <translation>验证消息(&amp;M)</translation>
    </message>
    <message>
        <source>Verify the message to ensure it was signed with the specified Kova address</source>
        <translation>验证消息，确认它由指定的 Kova 地址签名</translation>
    </message>
    <message>
        <source>Reset all verify message fields</source>
        <translation>清除验证消息的所有字段</translation>
    </message>
    <message>
        <source>The entered address does not refer to a key.</source>
        <translation>输入的地址没有对应的密钥。</translation>
    </message>
    <message>
        <source>The entered address is invalid.</source>
        <translation>输入的地址无效。</translation>
    </message>
    <message>
        <source>Please check the address and try again.</source>
        <translation>请检查地址后重试。</translation>
    </message>
    <message>
        <source>Wallet unlock was cancelled.</source>
        <translation>已取消解锁钱包。</translation>
    </message>
    <message>
        <source>Private key for the entered address is not available.</source>
        <translation>没有所输入地址的私钥。</translation>
    </message>
    <message>
        <source>Message signing failed.</source>
        <translation>消息签名失败。</translation>
    </message>
    <message>
        <source>Message signed.</source>
        <translation>消息已签名。</translation>
    </message>
    <message>
        <source>Please check the signature and try again.</source>
        <translation>请检查签名后重试。</translation>
    </message>
    <message>
        <source>The signature could not be decoded.</source>
        <translation>无法解码签名。</translation>
    </message>
    <message>
        <source>The signature did not match the message digest.</source>
        <translation>签名与消息摘要不符。</translation>
    </message>
    <message>
        <source>Message verified.</source>
        <translation>消息验证通过。</translation>
    </message>
    <message>
        <source>Message verification failed.</source>
        <translation>消息验证失败。</translation>
    </message>
    <message>
        <source>This text is not signed: the network would read it as a record of a masternode, and whoever wrote it could take over yours and its rewards.</source>
        <translation>此文本未被签名：网络会将其视为主节点的记录，文本的作者可能借此接管您的主节点及其收益。</translation>
    </message>
</context>
<context>
    <name>SplashScreen</name>
    <message>
        <source>Kova Core</source>
        <translation>Kova Core</translation>
    </message>
    <message>
        <source>Version %1</source>
        <translation>版本 %1</translation>
    </message>
    <message>
        <source>[testnet]</source>
        <translation>[测试网]</translation>
    </message>
    <message>
        <source>[regtest]</source>
        <translation>[回归测试网]</translation>
    </message>
</context>
<context>
    <name>TitleBar</name>
    <message>
        <source>Minimize</source>
        <translation>最小化</translation>
    </message>
    <message>
        <source>Restore</source>
        <translation>还原</translation>
    </message>
    <message>
        <source>Maximize</source>
        <translation>最大化</translation>
    </message>
    <message>
        <source>Close and exit</source>
        <translation>关闭并退出</translation>
    </message>
    <message>
        <source>&amp;File</source>
        <translation>文件(&amp;F)</translation>
    </message>
    <message>
        <source>&amp;Settings</source>
        <translation>设置(&amp;S)</translation>
    </message>
    <message>
        <source>&amp;Tools</source>
        <translation>工具(&amp;T)</translation>
    </message>
    <message>
        <source>&amp;Help</source>
        <translation>帮助(&amp;H)</translation>
    </message>
</context>
<context>
    <name>TrafficGraphWidget</name>
    <message>
        <source>KB/s</source>
        <translation>KB/s</translation>
    </message>
</context>
<context>
    <name>TransactionDesc</name>
    <message>
        <source>%1/offline</source>
        <translation>%1/离线</translation>
    </message>
    <message>
        <source>%1 confirmations</source>
        <translation>%1 个确认</translation>
    </message>
    <message>
        <source>0/unconfirmed, %1</source>
        <translation>0/未确认，%1</translation>
    </message>
    <message>
        <source>in memory pool</source>
        <translation>在内存池中</translation>
    </message>
    <message>
        <source>not in memory pool</source>
        <translation>不在内存池中</translation>
    </message>
    <message>
        <source>abandoned</source>
        <translation>已放弃</translation>
    </message>
    <message>
        <source>verified via Quicklock</source>
        <translation>已通过闪锁验证</translation>
    </message>
    <message>
        <source>Quicklock verification failed</source>
        <translation>闪锁验证失败</translation>
    </message>
    <message>
        <source>Quicklock verification in progress - %1 of %2 signatures</source>
        <translation>正在进行闪锁验证 - %2 个签名中已有 %1 个</translation>
    </message>
    <message>
        <source>Open until %1</source>
        <translation>%1 之前未定</translation>
    </message>
    <message numerus="yes">
        <source>Open for %n more block(s)</source>
        <translation>
            <numerusform>还有 %n 个区块未定</numerusform>
        </translation>
    </message>
    <message>
        <source>conflicted</source>
        <translation>有冲突</translation>
    </message>
    <message>
        <source>, has not been successfully broadcast yet</source>
        <translation>，尚未成功广播</translation>
    </message>
    <message numerus="yes">
        <source>, broadcast through %n node(s)</source>
        <translation>
            <numerusform>，已通过 %n 个节点广播</numerusform>
        </translation>
    </message>
    <message>
        <source>Status</source>
        <translation>状态</translation>
    </message>
    <message>
        <source>Date</source>
        <translation>日期</translation>
    </message>
    <message>
        <source>Source</source>
        <translation>来源</translation>
    </message>
    <message>
        <source>Generated</source>
        <translation>生成</translation>
    </message>
    <message>
        <source>From</source>
        <translation>来自</translation>
    </message>
    <message>
        <source>own address</source>
        <translation>自己的地址</translation>
    </message>
    <message>
        <source>watch-only</source>
        <translation>观察地址</translation>
    </message>
    <message>
        <source>label</source>
        <translation>标签</translation>
    </message>
    <message>
        <source>unknown</source>
        <translation>未知</translation>
    </message>
    <message>
        <source>To</source>
        <translation>付给</translation>
    </message>
    <message>
        <source>Credit</source>
        <translation>收入</translation>
    </message>
    <message numerus="yes">
        <source>matures in %n more block(s)</source>
        <translation>
            <numerusform>再过 %n 个区块成熟</numerusform>
        </translation>
    </message>
    <message>
        <source>not accepted</source>
        <translation>未被接受</translation>
    </message>
    <message>
        <source>Debit</source>
        <translation>支出</translation>
    </message>
    <message>
        <source>Total debit</source>
        <translation>总支出</translation>
    </message>
    <message>
        <source>Total credit</source>
        <translation>总收入</translation>
    </message>
    <message>
        <source>Transaction fee</source>
        <translation>交易手续费</translation>
    </message>
    <message>
        <source>Net amount</source>
        <translation>净额</translation>
    </message>
    <message>
        <source>Locked amount</source>
        <translation>锁定金额</translation>
    </message>
    <message>
        <source>Unlocked height</source>
        <translation>解锁高度</translation>
    </message>
    <message>
        <source>Message</source>
        <translation>消息</translation>
    </message>
    <message>
        <source>Comment</source>
        <translation>备注</translation>
    </message>
    <message>
        <source>Application Name</source>
        <translation>应用名称</translation>
    </message>
    <message>
        <source>Application Dev Type</source>
        <translation>应用开发者类型</translation>
    </message>
    <message>
        <source>Personal</source>
        <translation>个人</translation>
    </message>
    <message>
        <source>Company</source>
        <translation>企业</translation>
    </message>
    <message>
        <source>Personal Name</source>
        <translation>个人姓名</translation>
    </message>
    <message>
        <source>Company Name</source>
        <translation>企业名称</translation>
    </message>
    <message>
        <source>Application Web URL</source>
        <translation>应用网址</translation>
    </message>
    <message>
        <source>Application Logo URL</source>
        <translation>应用图标网址</translation>
    </message>
    <message>
        <source>Application Cover URL</source>
        <translation>应用封面网址</translation>
    </message>
    <message>
        <source>Application Desc</source>
        <translation>应用描述</translation>
    </message>
    <message>
        <source>Application ID</source>
        <translation>应用 ID</translation>
    </message>
    <message>
        <source>Manager Address</source>
        <translation>管理员地址</translation>
    </message>
    <message>
        <source>Asset Name</source>
        <translation>资产名称</translation>
    </message>
    <message>
        <source>Asset Short Name</source>
        <translation>资产简称</translation>
    </message>
    <message>
        <source>Assets Unit</source>
        <translation>资产单位</translation>
    </message>
    <message>
        <source>Assets Total Amount</source>
        <translation>资产总量</translation>
    </message>
    <message>
        <source>Assets First Issue Amount</source>
        <translation>资产首次发行量</translation>
    </message>
    <message>
        <source>Assets Actual Amount</source>
        <translation>资产实际发行量</translation>
    </message>
    <message>
        <source>Assets Decimals</source>
        <translation>资产小数位数</translation>
    </message>
    <message>
        <source>Assets Desc</source>
        <translation>资产描述</translation>
    </message>
    <message>
        <source>Assets Remarks</source>
        <translation>资产备注</translation>
    </message>
    <message>
        <source>Assets Destory</source>
        <translation>资产可销毁</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>No</source>
        <translation>否</translation>
    </message>
    <message>
        <source>Pay Candy</source>
        <translation>发放糖果</translation>
    </message>
    <message>
        <source>Assets Candy Amount</source>
        <translation>糖果数量</translation>
    </message>
    <message>
        <source>Assets Candy Expired</source>
        <translation>糖果有效期</translation>
    </message>
    <message>
        <source>Assets ID</source>
        <translation>资产 ID</translation>
    </message>
    <message>
        <source>Add Assets Remarks</source>
        <translation>追加发行备注</translation>
    </message>
    <message>
        <source>Add Assets ID</source>
        <translation>追加资产 ID</translation>
    </message>
    <message>
        <source>Add Assets Amount</source>
        <translation>追加数量</translation>
    </message>
    <message>
        <source>Get Candy Amount</source>
        <translation>领取的糖果数量</translation>
    </message>
    <message>
        <source>Get Candy Address</source>
        <translation>领取糖果的地址</translation>
    </message>
    <message>
        <source>Candy Asset ID</source>
        <translation>糖果的资产 ID</translation>
    </message>
    <message>
        <source>Transaction ID</source>
        <translation>交易 ID</translation>
    </message>
    <message>
        <source>Transaction total size</source>
        <translation>交易总大小</translation>
    </message>
    <message>
        <source>Merchant</source>
        <translation>商家</translation>
    </message>
    <message>
        <source>Generated coins must mature %1 blocks before they can be spent. When you generated this block, it was broadcast to the network to be added to the block chain. If it fails to get into the chain, its state will change to &quot;not accepted&quot; and it won&apos;t be spendable. This may occasionally happen if another node generates a block within a few seconds of yours.</source>
        <translation>新生成的币要经过 %1 个区块成熟后才能花费。您生成的区块已广播到网络，等待加入区块链。如果未能上链，其状态将变为“未被接受”，且无法花费。如果其他节点在几秒之内也生成了区块，偶尔会出现这种情况。</translation>
    </message>
    <message>
        <source>Debug information</source>
        <translation>调试信息</translation>
    </message>
    <message>
        <source>Transaction</source>
        <translation>交易</translation>
    </message>
    <message>
        <source>true</source>
        <translation>是</translation>
    </message>
    <message>
        <source>false</source>
        <translation>否</translation>
    </message>
    <message>
        <source>Inputs</source>
        <translation>输入</translation>
    </message>
    <message>
        <source>Amount</source>
        <translation>金额</translation>
    </message>
    <message>
        <source>%1 of %2 recommended confirmations</source>
        <translation>已有 %1 个确认（建议 %2 个）</translation>
    </message>
    <message>
        <source>Cost of the asset</source>
        <translation>发行资产的费用</translation>
    </message>
    <message>
        <source>Cost of the application</source>
        <translation>注册应用的费用</translation>
    </message>
    <message>
        <source>Currency</source>
        <translation>币种</translation>
    </message>
    <message>
        <source>Locked</source>
        <translation>锁定</translation>
    </message>
    <message numerus="yes">
        <source>for %n month(s) from the payment on</source>
        <translation>
            <numerusform>自付款起 %n 个月</numerusform>
        </translation>
    </message>
    <message>
        <source>0/unconfirmed, will be sent %1</source>
        <translation>0/未确认，将%1发送</translation>
    </message>
</context>
<context>
    <name>TransactionDescDialog</name>
    <message>
        <source>Transaction details</source>
        <translation>交易详情</translation>
    </message>
    <message>
        <source>This pane shows a detailed description of the transaction</source>
        <translation>此处显示交易的详细信息</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>关闭</translation>
    </message>
</context>
<context>
    <name>TransactionTableModel</name>
    <message>
        <source>Confirmed (%1 confirmations)</source>
        <translation>已确认 (%1 个确认)</translation>
    </message>
    <message>
        <source>Open until %1</source>
        <translation>%1 之前未定</translation>
    </message>
    <message numerus="yes">
        <source>Open for %n more block(s)</source>
        <translation>
            <numerusform>还有 %n 个区块未定</numerusform>
        </translation>
    </message>
    <message>
        <source>Offline</source>
        <translation>离线</translation>
    </message>
    <message>
        <source>Unconfirmed</source>
        <translation>未确认</translation>
    </message>
    <message>
        <source>Confirming (%1 of %2 recommended confirmations)</source>
        <translation>确认中 (建议 %2 个确认，已有 %1 个)</translation>
    </message>
    <message>
        <source>Conflicted</source>
        <translation>有冲突</translation>
    </message>
    <message>
        <source>Abandoned</source>
        <translation>已放弃</translation>
    </message>
    <message>
        <source>Immature (%1 confirmations, will be available after %2)</source>
        <translation>未成熟 (%1 个确认，达到 %2 个后可用)</translation>
    </message>
    <message>
        <source>This block was not received by any other nodes and will probably not be accepted!</source>
        <translation>没有其他节点收到此区块，它很可能不会被接受！</translation>
    </message>
    <message>
        <source>Generated but not accepted</source>
        <translation>已生成但未被接受</translation>
    </message>
    <message>
        <source>Mined</source>
        <translation>挖矿所得</translation>
    </message>
    <message>
        <source>Sent to</source>
        <translation>付款</translation>
    </message>
    <message>
        <source>Received with</source>
        <translation>收款</translation>
    </message>
    <message>
        <source>Received from</source>
        <translation>收款自</translation>
    </message>
    <message>
        <source>Payment to yourself</source>
        <translation>付给自己</translation>
    </message>
    <message>
        <source>Received via Mixwell</source>
        <translation>通过混维收款</translation>
    </message>
    <message>
        <source>Mixwell Denominate</source>
        <translation>混维面额混合</translation>
    </message>
    <message>
        <source>Mixwell Collateral Payment</source>
        <translation>混维支付抵押金</translation>
    </message>
    <message>
        <source>Mixwell Make Collateral Inputs</source>
        <translation>混维创建抵押输入</translation>
    </message>
    <message>
        <source>Mixwell Create Denominations</source>
        <translation>混维创建面额</translation>
    </message>
    <message>
        <source>Mixwell</source>
        <translation>混维</translation>
    </message>
    <message>
        <source> [sealed]</source>
        <translation> [已封存]</translation>
    </message>
    <message>
        <source>First Distribute</source>
        <translation>首次发行</translation>
    </message>
    <message>
        <source>Add Distribute</source>
        <translation>追加发行</translation>
    </message>
    <message>
        <source>(no label)</source>
        <translation>(无标签)</translation>
    </message>
    <message>
        <source>watch-only</source>
        <translation>观察地址</translation>
    </message>
    <message>
        <source>(n/a)</source>
        <translation>(无)</translation>
    </message>
    <message>
        <source>Invalid: Conflicted</source>
        <translation>无效：有冲突</translation>
    </message>
    <message>
        <source>Locking</source>
        <translation>锁定中</translation>
    </message>
    <message>
        <source>Unlocked</source>
        <translation>已解锁</translation>
    </message>
    <message>
        <source>Cost of an asset</source>
        <translation>发行资产的费用</translation>
    </message>
    <message>
        <source>Cost of an application</source>
        <translation>注册应用的费用</translation>
    </message>
    <message numerus="yes">
        <source> [locked %n month(s)]</source>
        <translation>
            <numerusform> [锁定 %n 个月]</numerusform>
        </translation>
    </message>
    <message>
        <source>Destroyed</source>
        <translation>已销毁</translation>
    </message>
    <message>
        <source>Given as candy</source>
        <translation>作为糖果发放</translation>
    </message>
    <message>
        <source>Claimed candy</source>
        <translation>领取的糖果</translation>
    </message>
    <message>
        <source>Locked: %1</source>
        <translation>已锁定：%1</translation>
    </message>
    <message>
        <source>To be sent to</source>
        <translation>待付款</translation>
    </message>
    <message>
        <source>Will be sent %1</source>
        <translation>将%1发送</translation>
    </message>
</context>
<context>
    <name>TypedNumber</name>
    <message>
        <source>Enter a whole number from %1 to %2.</source>
        <translation>请输入 %1 到 %2 之间的整数。</translation>
    </message>
    <message>
        <source>Enter an amount from %1 to %2: only digits and a point, at most %3 decimals.</source>
        <translation>请输入 %1 到 %2 之间的金额：只用数字和一个小数点，最多 %3 位小数。</translation>
    </message>
</context>
<context>
    <name>UmbrixConfig</name>
    <message>
        <source>Configure Mixwell</source>
        <translation>配置混维</translation>
    </message>
    <message>
        <source>Please select a privacy level.</source>
        <translation>请选择隐私级别。</translation>
    </message>
    <message>
        <source>Basic Privacy</source>
        <translation>基本隐私</translation>
    </message>
    <message>
        <source>Use 2 separate masternodes to mix funds up to 1000 KOVA</source>
        <translation>使用 2 个不同的主节点，混合最多 1000 KOVA</translation>
    </message>
    <message>
        <source>This option is the quickest and will cost about ~0.025 KOVA to anonymize 1000 KOVA</source>
        <translation>此选项最快，匿名 1000 KOVA 约需 0.025 KOVA</translation>
    </message>
    <message>
        <source>Mixwell was successfully set to basic (%1 and 2 rounds). You can change this at any time by opening Kova&apos;s configuration screen.</source>
        <translation>混维已设为基本级别 (%1，2 轮)。您可以随时在 Kova 的选项中更改。</translation>
    </message>
    <message>
        <source>High Privacy</source>
        <translation>高度隐私</translation>
    </message>
    <message>
        <source>Use 8 separate masternodes to mix funds up to 1000 KOVA</source>
        <translation>使用 8 个不同的主节点，混合最多 1000 KOVA</translation>
    </message>
    <message>
        <source>This option is moderately fast and will cost about 0.05 KOVA to anonymize 1000 KOVA</source>
        <translation>此选项速度适中，匿名 1000 KOVA 约需 0.05 KOVA</translation>
    </message>
    <message>
        <source>Mixwell was successfully set to high (%1 and 8 rounds). You can change this at any time by opening Kova&apos;s configuration screen.</source>
        <translation>混维已设为高度隐私级别 (%1，8 轮)。您可以随时在 Kova 的选项中更改。</translation>
    </message>
    <message>
        <source>Maximum Privacy</source>
        <translation>最高隐私</translation>
    </message>
    <message>
        <source>Use 16 separate masternodes</source>
        <translation>使用 16 个不同的主节点</translation>
    </message>
    <message>
        <source>This is the slowest and most secure option. Using maximum anonymity will cost</source>
        <translation>此选项最慢也最安全。最高级别的匿名费用为</translation>
    </message>
    <message>
        <source>0.1 KOVA per 1000 KOVA you anonymize.</source>
        <translation>每匿名 1000 KOVA 需 0.1 KOVA。</translation>
    </message>
    <message>
        <source>Mixwell was successfully set to maximum (%1 and 16 rounds). You can change this at any time by opening Kova&apos;s configuration screen.</source>
        <translation>混维已设为最高级别 (%1，16 轮)。您可以随时在 Kova 的选项中更改。</translation>
    </message>
    <message>
        <source>Mixwell Configuration</source>
        <translation>混维配置</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>确定</translation>
    </message>
</context>
<context>
    <name>UnitDisplayStatusBarControl</name>
    <message>
        <source>Unit to show amounts in. Click to select another unit.</source>
        <translation>金额的显示单位。单击可选择其他单位。</translation>
    </message>
</context>
<context>
    <name>WalletModel</name>
    <message>
        <source>Quicklock doesn&apos;t support sending high values of transaction inputs yet. Values of transaction inputs are currently limited to %1 KOVA.</source>
        <translation>闪锁暂不支持输入金额过高的交易。交易的输入金额目前限制为 %1 KOVA。</translation>
    </message>
    <message>
        <source>Used way too many inputs (&gt;%1) for this Quicklock transaction, fees could be huge.</source>
        <translation>这笔闪锁交易使用的输入过多 (&gt;%1)，手续费可能很高。</translation>
    </message>
    <message>
        <source>Send Coins</source>
        <translation>付款</translation>
    </message>
</context>
<context>
    <name>WalletView</name>
    <message>
        <source>Regist</source>
        <translation>注册</translation>
    </message>
    <message>
        <source>Regist Record</source>
        <translation>注册记录</translation>
    </message>
    <message>
        <source>Distribute</source>
        <translation>发行</translation>
    </message>
    <message>
        <source>Distribute Record</source>
        <translation>发行记录</translation>
    </message>
    <message>
        <source>  &amp;Overview</source>
        <translation>  概况(&amp;O)</translation>
    </message>
    <message>
        <source>Show general overview of wallet</source>
        <translation>显示钱包概况</translation>
    </message>
    <message>
        <source>  &amp;Send</source>
        <translation>  发送(&amp;S)</translation>
    </message>
    <message>
        <source>Send coins to a Kova address</source>
        <translation>向 Kova 地址付款</translation>
    </message>
    <message>
        <source>  &amp;Receive</source>
        <translation>  接收(&amp;R)</translation>
    </message>
    <message>
        <source>Request payments (generates QR codes and kova: URIs)</source>
        <translation>请求付款 (生成二维码和 kova: 链接)</translation>
    </message>
    <message>
        <source>  &amp;Transactions</source>
        <translation>  交易记录(&amp;T)</translation>
    </message>
    <message>
        <source>Browse transaction history</source>
        <translation>查看交易记录</translation>
    </message>
    <message>
        <source>  &amp;Locked</source>
        <translation>  锁定记录(&amp;L)</translation>
    </message>
    <message>
        <source>Browse locked transaction history</source>
        <translation>查看锁定交易记录</translation>
    </message>
    <message>
        <source>  A&amp;pplications</source>
        <translation>  应用(&amp;P)</translation>
    </message>
    <message>
        <source>Browse applications regist</source>
        <translation>查看应用注册</translation>
    </message>
    <message>
        <source>  &amp;Assets</source>
        <translation>  资产(&amp;A)</translation>
    </message>
    <message>
        <source>Browse Assets distribution</source>
        <translation>查看资产发行</translation>
    </message>
    <message>
        <source>  &amp;Candy</source>
        <translation>  糖果(&amp;C)</translation>
    </message>
    <message>
        <source>Browse Candy</source>
        <translation>查看糖果</translation>
    </message>
    <message>
        <source>  &amp;Masternodes</source>
        <translation>  主节点(&amp;M)</translation>
    </message>
    <message>
        <source>Browse masternodes</source>
        <translation>查看主节点</translation>
    </message>
    <message>
        <source>Only display %1 recent record</source>
        <translation>仅显示最近 %1 条记录</translation>
    </message>
    <message>
        <source>Selected amount:</source>
        <translation>所选金额：</translation>
    </message>
    <message>
        <source>&amp;Export</source>
        <translation>导出(&amp;E)</translation>
    </message>
    <message>
        <source>Export the data in the current tab to a file</source>
        <translation>将当前页的数据导出到文件</translation>
    </message>
    <message>
        <source>Backup Wallet</source>
        <translation>备份钱包</translation>
    </message>
    <message>
        <source>Wallet Data (*.dat)</source>
        <translation>钱包数据 (*.dat)</translation>
    </message>
    <message>
        <source>Backup Successful</source>
        <translation>备份成功</translation>
    </message>
    <message>
        <source>The wallet data was successfully saved to %1.</source>
        <translation>钱包数据已保存到 %1。</translation>
    </message>
    <message>
        <source>Backup Failed</source>
        <translation>备份失败</translation>
    </message>
    <message>
        <source>There was an error trying to save the wallet data to %1.</source>
        <translation>将钱包数据保存到 %1 时出错。</translation>
    </message>
    <message>
        <source>To restore it, end Kova Core, move %1 to another folder and copy the backup to its place.</source>
        <translation>要恢复它，请退出 Kova Core，将 %1 移到其他文件夹，再把备份复制到它原来的位置。</translation>
    </message>
</context>
<context>
    <name>kova-core</name>
    <message>
        <source>Loading addresses...</source>
        <translation>正在加载地址...</translation>
    </message>
    <message>
        <source>Loading banlist...</source>
        <translation>正在加载禁止列表...</translation>
    </message>
    <message>
        <source>Unable to bind to %s on this computer. Kova Core is probably already running.</source>
        <translation>无法在本机绑定 %s。Kova Core 可能已在运行。</translation>
    </message>
    <message>
        <source>Unable to bind to %s on this computer (bind returned error %s)</source>
        <translation>无法在本机绑定 %s (绑定返回错误 %s)</translation>
    </message>
    <message>
        <source>Error: Listening for incoming connections failed (listen returned error %s)</source>
        <translation>错误：监听传入连接失败 (监听返回错误 %s)</translation>
    </message>
    <message>
        <source>Chain selection options:</source>
        <translation>区块链选择选项：</translation>
    </message>
    <message>
        <source>Use the test chain</source>
        <translation>使用测试链</translation>
    </message>
    <message>
        <source>Line: %d</source>
        <translation>行：%d</translation>
    </message>
    <message>
        <source>Failed to parse host:port string</source>
        <translation>无法解析 host:port 字符串</translation>
    </message>
    <message>
        <source>Invalid port detected in masternode.conf</source>
        <translation>masternode.conf 中有无效的端口</translation>
    </message>
    <message>
        <source>Port: %d</source>
        <translation>端口：%d</translation>
    </message>
    <message>
        <source>(must be %d for mainnet)</source>
        <translation>(主网必须是 %d)</translation>
    </message>
    <message>
        <source>(%d could be used only on mainnet)</source>
        <translation>(%d 只能用于主网)</translation>
    </message>
    <message>
        <source>Could not parse masternode.conf</source>
        <translation>无法解析 masternode.conf</translation>
    </message>
    <message>
        <source>%s - %d confirmations</source>
        <translation>%s - %d 个确认</translation>
    </message>
    <message>
        <source>Synchronization failed</source>
        <translation>同步失败</translation>
    </message>
    <message>
        <source>Synchroning blockchain...</source>
        <translation>正在同步区块链...</translation>
    </message>
    <message>
        <source>Synchronization pending...</source>
        <translation>等待同步...</translation>
    </message>
    <message>
        <source>Synchronizing masternodes...</source>
        <translation>正在同步主节点...</translation>
    </message>
    <message>
        <source>Synchronizing masternode payments...</source>
        <translation>正在同步主节点付款...</translation>
    </message>
    <message>
        <source>Synchronizing governance objects...</source>
        <translation>正在同步治理对象...</translation>
    </message>
    <message>
        <source>Synchronization finished</source>
        <translation>同步完成</translation>
    </message>
    <message>
        <source>Can&apos;t mix while sync in progress.</source>
        <translation>同步期间无法混币。</translation>
    </message>
    <message>
        <source>Lock is already in place.</source>
        <translation>已经锁定。</translation>
    </message>
    <message>
        <source>Mixing in progress...</source>
        <translation>正在混币...</translation>
    </message>
    <message>
        <source>Wallet is locked.</source>
        <translation>钱包已锁定。</translation>
    </message>
    <message>
        <source>No compatible Masternode found.</source>
        <translation>未找到兼容的主节点。</translation>
    </message>
    <message>
        <source>ERROR! Failed to create automatic backup</source>
        <translation>错误！无法创建自动备份</translation>
    </message>
    <message>
        <source>see debug.log for details.</source>
        <translation>详情请见 debug.log。</translation>
    </message>
    <message>
        <source>WARNING! Failed to replenish keypool, please unlock your wallet to do so.</source>
        <translation>警告！无法补充密钥池，请解锁钱包以便补充。</translation>
    </message>
    <message>
        <source>Automatic backups disabled</source>
        <translation>自动备份已禁用</translation>
    </message>
    <message>
        <source>no mixing available.</source>
        <translation>无法混币。</translation>
    </message>
    <message>
        <source>Very low number of keys left: %d</source>
        <translation>剩余的密钥很少：%d</translation>
    </message>
    <message>
        <source>Last successful Mixwell action was too recent.</source>
        <translation>距上次成功的混维操作时间太短。</translation>
    </message>
    <message>
        <source>No Masternodes detected.</source>
        <translation>未检测到主节点。</translation>
    </message>
    <message>
        <source>Not enough funds to anonymize.</source>
        <translation>没有足够的资金可供匿名。</translation>
    </message>
    <message>
        <source>Found unconfirmed denominated outputs, will wait till they confirm to continue.</source>
        <translation>发现未确认的面额输出，待其确认后继续。</translation>
    </message>
    <message>
        <source>Masternode:</source>
        <translation>主节点：</translation>
    </message>
    <message>
        <source>Session timed out.</source>
        <translation>会话超时。</translation>
    </message>
    <message>
        <source>Keypool ran out, please call keypoolrefill first</source>
        <translation>密钥池已用完，请先调用 keypoolrefill</translation>
    </message>
    <message>
        <source>Too many %f denominations, removing.</source>
        <translation>面额 %f 过多，将其排除。</translation>
    </message>
    <message>
        <source>Error connecting to Masternode.</source>
        <translation>连接主节点时出错。</translation>
    </message>
    <message>
        <source>Can&apos;t mix: no compatible inputs found!</source>
        <translation>无法混币：未找到兼容的输入！</translation>
    </message>
    <message>
        <source>Can&apos;t find random Masternode.</source>
        <translation>找不到随机的主节点。</translation>
    </message>
    <message>
        <source>Mixwell is idle.</source>
        <translation>混维空闲中。</translation>
    </message>
    <message>
        <source>Submitted to masternode, waiting in queue %s</source>
        <translation>已提交给主节点，正在排队 %s</translation>
    </message>
    <message>
        <source>Mixwell request complete:</source>
        <translation>混维请求已完成：</translation>
    </message>
    <message>
        <source>Your transaction was accepted into the pool!</source>
        <translation>您的交易已被混币池接受！</translation>
    </message>
    <message>
        <source>Submitted following entries to masternode: %u / %d</source>
        <translation>已向主节点提交的条目：%u / %d</translation>
    </message>
    <message>
        <source>Submitted to masternode, waiting for more entries ( %u / %d ) %s</source>
        <translation>已提交给主节点，等待更多条目 ( %u / %d ) %s</translation>
    </message>
    <message>
        <source>Found enough users, signing ...</source>
        <translation>已有足够的用户，正在签名 ...</translation>
    </message>
    <message>
        <source>Found enough users, signing ( waiting %s )</source>
        <translation>已有足够的用户，正在签名 ( 等待 %s )</translation>
    </message>
    <message>
        <source>Mixwell request incomplete:</source>
        <translation>混维请求未完成：</translation>
    </message>
    <message>
        <source>Will retry...</source>
        <translation>将重试...</translation>
    </message>
    <message>
        <source>Unknown state: id = %u</source>
        <translation>未知状态：id = %u</translation>
    </message>
    <message>
        <source>Please check that your computer&apos;s date and time are correct! If your clock is wrong Kova Core will not work properly.</source>
        <translation>请检查计算机的日期和时间是否正确！时钟有误时 Kova Core 无法正常工作。</translation>
    </message>
    <message>
        <source>Masternode cache is empty, skipping payments and governance cache...</source>
        <translation>主节点缓存为空，跳过付款和治理缓存...</translation>
    </message>
    <message>
        <source>Loading masternode payment cache...</source>
        <translation>正在加载主节点付款缓存...</translation>
    </message>
    <message>
        <source>Failed to load masternode payments cache from</source>
        <translation>无法加载主节点付款缓存：</translation>
    </message>
    <message>
        <source>Loading governance cache...</source>
        <translation>正在加载治理缓存...</translation>
    </message>
    <message>
        <source>Failed to load governance cache from</source>
        <translation>无法加载治理缓存：</translation>
    </message>
    <message>
        <source>Loading masternode cache...</source>
        <translation>正在加载主节点缓存...</translation>
    </message>
    <message>
        <source>Failed to load masternode cache from</source>
        <translation>无法加载主节点缓存：</translation>
    </message>
    <message>
        <source>Loading fulfilled requests cache...</source>
        <translation>正在加载已完成请求的缓存...</translation>
    </message>
    <message>
        <source>Failed to load fulfilled requests cache from</source>
        <translation>无法加载已完成请求的缓存：</translation>
    </message>
    <message>
        <source>Error loading block database</source>
        <translation>加载区块数据库时出错</translation>
    </message>
    <message>
        <source>Error initializing block database</source>
        <translation>初始化区块数据库时出错</translation>
    </message>
    <message>
        <source>You need to rebuild the database using -reindex-chainstate to change -txindex</source>
        <translation>要更改 -txindex，需要用 -reindex-chainstate 重建数据库</translation>
    </message>
    <message>
        <source>You need to rebuild the database using -reindex to go back to unpruned mode.  This will redownload the entire blockchain</source>
        <translation>要回到不修剪模式，需要用 -reindex 重建数据库。这将重新下载整个区块链</translation>
    </message>
    <message>
        <source>Verifying blocks...</source>
        <translation>正在验证区块...</translation>
    </message>
    <message>
        <source>Corrupted block database detected</source>
        <translation>检测到区块数据库已损坏</translation>
    </message>
    <message>
        <source>Loading block index...</source>
        <translation>正在加载区块索引...</translation>
    </message>
    <message>
        <source>Incorrect or no genesis block found. Wrong datadir for network?</source>
        <translation>创世区块不正确或不存在。数据目录是否属于其他网络？</translation>
    </message>
    <message>
        <source>Error opening block database</source>
        <translation>打开区块数据库时出错</translation>
    </message>
    <message>
        <source>Do you want to rebuild the block database now?</source>
        <translation>要现在重建区块数据库吗？</translation>
    </message>
    <message>
        <source>Error reading from database, shutting down.</source>
        <translation>读取数据库时出错，即将关闭。</translation>
    </message>
    <message>
        <source>Specified data directory &quot;%s&quot; does not exist.</source>
        <translation>指定的数据目录“%s”不存在。</translation>
    </message>
    <message>
        <source>Cannot parse configuration file: %s. Only use key=value syntax.</source>
        <translation>无法解析配置文件：%s。请只使用 key=value 语法。</translation>
    </message>
    <message>
        <source>Done loading</source>
        <translation>加载完成</translation>
    </message>
    <message>
        <source>masternodeaddr option is deprecated. Please use masternode.conf to manage your remote masternodes.</source>
        <translation>masternodeaddr 选项已弃用。请使用 masternode.conf 管理远程主节点。</translation>
    </message>
    <message>
        <source>You must specify a masternodeprivkey in the configuration. Please see documentation for help.</source>
        <translation>必须在配置中指定 masternodeprivkey，请参阅文档。</translation>
    </message>
    <message>
        <source>Invalid masternodeprivkey. Please see documenation.</source>
        <translation>无效的 masternodeprivkey，请参阅文档。</translation>
    </message>
    <message>
        <source>Invalid output index in masternode.conf: %s</source>
        <translation>masternode.conf 中的输出索引无效：%s</translation>
    </message>
    <message>
        <source>User Agent comment (%s) contains unsafe characters.</source>
        <translation>用户代理注释 (%s) 含有不安全的字符。</translation>
    </message>
    <message>
        <source>Total length of network version string (%i) exceeds maximum length (%i). Reduce the number or size of uacomments.</source>
        <translation>网络版本字符串的总长度 (%i) 超过了最大长度 (%i)。请减少 uacomment 的数量或长度。</translation>
    </message>
    <message>
        <source>Unknown network specified in -onlynet: &apos;%s&apos;</source>
        <translation>-onlynet 指定了未知的网络：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Invalid netmask specified in -whitelist: &apos;%s&apos;</source>
        <translation>-whitelist 指定了无效的子网掩码：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Invalid -proxy address: &apos;%s&apos;</source>
        <translation>无效的 -proxy 地址：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Invalid -onion address: &apos;%s&apos;</source>
        <translation>无效的 -onion 地址：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Cannot resolve -bind address: &apos;%s&apos;</source>
        <translation>无法解析 -bind 地址：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Cannot resolve -whitebind address: &apos;%s&apos;</source>
        <translation>无法解析 -whitebind 地址：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Need to specify a port with -whitebind: &apos;%s&apos;</source>
        <translation>-whitebind 需要指定端口：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Failed to listen on any port. Use -listen=0 if you want this.</source>
        <translation>无法监听任何端口。如果这是您的本意，请使用 -listen=0。</translation>
    </message>
    <message>
        <source>Cannot resolve -externalip address: &apos;%s&apos;</source>
        <translation>无法解析 -externalip 地址：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Options:</source>
        <translation>选项：</translation>
    </message>
    <message>
        <source>Print this help</source>
        <translation>显示此帮助</translation>
    </message>
    <message>
        <source>Print the version and exit</source>
        <translation>显示版本并退出</translation>
    </message>
    <message>
        <source>Receive and display P2P network alerts (default: %u)</source>
        <translation>接收并显示网络警报 (默认：%u)</translation>
    </message>
    <message>
        <source>Execute command when a relevant alert is received or we see a really long fork (%%s in cmd is replaced by message)</source>
        <translation>收到相关警报或发现很长的分叉时运行此命令 (命令中的 %%s 会被替换为消息)</translation>
    </message>
    <message>
        <source>Run this command when the best block changes (%%s in cmd is replaced by block hash)</source>
        <translation>最佳区块变化时运行此命令 (命令中的 %%s 会被替换为区块哈希)</translation>
    </message>
    <message>
        <source>Blocks-only mode (default: %u)</source>
        <translation>仅区块模式 (默认：%u)</translation>
    </message>
    <message>
        <source>Assume that this block and its ancestors are valid and possibly skip their script checks (0 to verify all, default: %s, testnet: %s)</source>
        <translation>假定此区块及其之前的区块有效，并可能跳过其脚本检查 (0 表示全部验证，默认：%s，测试网：%s)</translation>
    </message>
    <message>
        <source>Configuration file (default: %s)</source>
        <translation>配置文件 (默认：%s)</translation>
    </message>
    <message>
        <source>Run in the background as a daemon and accept commands</source>
        <translation>作为守护进程在后台运行并接受命令</translation>
    </message>
    <message>
        <source>Data directory</source>
        <translation>数据目录</translation>
    </message>
    <message>
        <source>Database cache in megabytes (%d to %d, default: %d)</source>
        <translation>数据库缓存的兆字节数 (%d 至 %d，默认：%d)</translation>
    </message>
    <message>
        <source>Import blocks from an external block file at start-up</source>
        <translation>启动时从外部区块文件导入区块</translation>
    </message>
    <message>
        <source>Keep at most n unconnectable transactions in memory (default: %u)</source>
        <translation>内存中最多保留 n 笔无法连接的交易 (默认：%u)</translation>
    </message>
    <message>
        <source>Keep the memory pool below n megabytes (default: %u)</source>
        <translation>使内存池小于 n 兆字节 (默认：%u)</translation>
    </message>
    <message>
        <source>Keep no transaction in the memory pool longer than n hours (default: %u)</source>
        <translation>交易在内存池中最多保留 n 小时 (默认：%u)</translation>
    </message>
    <message>
        <source>Number of script verification threads (%u to %d, 0 = auto, &lt;0 = leave that many cores free, default: %d)</source>
        <translation>脚本验证线程数 (%u 至 %d，0 = 自动，&lt;0 = 保留这么多空闲核心，默认：%d)</translation>
    </message>
    <message>
        <source>Pid file (default: %s)</source>
        <translation>Pid 文件 (默认：%s)</translation>
    </message>
    <message>
        <source>Prune old blocks. This mode is incompatible with -txindex and -rescan. (default: 0 = disable pruning blocks, &gt;%u = target size in MiB to use for block files)</source>
        <translation>修剪旧区块。此模式与 -txindex 和 -rescan 不兼容。(默认：0 = 不修剪，&gt;%u = 区块文件的目标大小，单位 MiB)</translation>
    </message>
    <message>
        <source>Rebuild the chain state from the indexed blocks</source>
        <translation>根据已索引的区块重建链状态</translation>
    </message>
    <message>
        <source>Rebuild the chain state and the block index from the block files</source>
        <translation>根据区块文件重建链状态和区块索引</translation>
    </message>
    <message>
        <source>Create files with the system default permissions instead of umask 077 (only effective with disabled wallet functionality)</source>
        <translation>以系统默认权限而非 umask 077 创建文件 (仅在禁用钱包功能时有效)</translation>
    </message>
    <message>
        <source>Keep a full transaction index, used by getrawtransaction (default: %u)</source>
        <translation>维护完整的交易索引，供 getrawtransaction 使用 (默认：%u)</translation>
    </message>
    <message>
        <source>Keep a full address index: balance, transaction ids and unspent outputs of each address (default: %u)</source>
        <translation>维护完整的地址索引：每个地址的余额、交易 ID 和未花费的输出 (默认：%u)</translation>
    </message>
    <message>
        <source>Keep an index of block hashes by timestamp (default: %u)</source>
        <translation>维护按时间戳排列的区块哈希索引 (默认：%u)</translation>
    </message>
    <message>
        <source>Keep an index of the transaction and input that spend each output (default: %u)</source>
        <translation>维护花费每个输出的交易和输入的索引 (默认：%u)</translation>
    </message>
    <message>
        <source>Connection options:</source>
        <translation>连接选项：</translation>
    </message>
    <message>
        <source>Add a node to connect to and keep the connection open</source>
        <translation>添加要连接的节点并保持连接</translation>
    </message>
    <message>
        <source>Threshold for disconnecting misbehaving peers (default: %u)</source>
        <translation>断开节点连接的违规分数 (默认：%u)</translation>
    </message>
    <message>
        <source>Seconds during which a misbehaving peer may not reconnect (default: %u)</source>
        <translation>违规节点不得重新连接的秒数 (默认：%u)</translation>
    </message>
    <message>
        <source>Bind to this address and always listen on it. Use [host]:port notation for IPv6</source>
        <translation>绑定并始终监听此地址。IPv6 请使用 [host]:port 的写法</translation>
    </message>
    <message>
        <source>Connect only to the given node(s)</source>
        <translation>只连接指定的节点</translation>
    </message>
    <message>
        <source>Discover own IP addresses (default: 1 when listening and no -externalip or -proxy)</source>
        <translation>发现自己的 IP 地址 (默认：监听且没有 -externalip 或 -proxy 时为 1)</translation>
    </message>
    <message>
        <source>Allow DNS lookups for -addnode, -seednode and -connect</source>
        <translation>允许 -addnode、-seednode 和 -connect 使用 DNS 查询</translation>
    </message>
    <message>
        <source>(default: %u)</source>
        <translation>(默认：%u)</translation>
    </message>
    <message>
        <source>Ask the DNS seeds for peer addresses when low on addresses (default: 1 unless -connect)</source>
        <translation>地址不足时向 DNS 种子查询节点地址 (默认：没有 -connect 时为 1)</translation>
    </message>
    <message>
        <source>Own public address</source>
        <translation>自己的公网地址</translation>
    </message>
    <message>
        <source>Always ask the DNS seeds for peer addresses (default: %u)</source>
        <translation>始终向 DNS 种子查询节点地址 (默认：%u)</translation>
    </message>
    <message>
        <source>Accept connections from outside (default: 1 if no -proxy or -connect)</source>
        <translation>接受来自外部的连接 (默认：没有 -proxy 或 -connect 时为 1)</translation>
    </message>
    <message>
        <source>Create a Tor hidden service automatically (default: %d)</source>
        <translation>自动创建 Tor 隐藏服务 (默认：%d)</translation>
    </message>
    <message>
        <source>Keep at most n peer connections (temporary service connections excluded) (default: %u)</source>
        <translation>最多保持 n 个节点连接 (不含临时的服务连接) (默认：%u)</translation>
    </message>
    <message>
        <source>Receive buffer of each connection, &lt;n&gt;*1000 bytes (default: %u)</source>
        <translation>每个连接的接收缓冲区，&lt;n&gt;*1000 字节 (默认：%u)</translation>
    </message>
    <message>
        <source>Send buffer of each connection, &lt;n&gt;*1000 bytes (default: %u)</source>
        <translation>每个连接的发送缓冲区，&lt;n&gt;*1000 字节 (默认：%u)</translation>
    </message>
    <message>
        <source>Separate SOCKS5 proxy for peers behind Tor hidden services (default: %s)</source>
        <translation>用于 Tor 隐藏服务节点的单独 SOCKS5 代理 (默认：%s)</translation>
    </message>
    <message>
        <source>Only connect to nodes in this network (ipv4, ipv6 or onion)</source>
        <translation>只连接此网络中的节点 (ipv4、ipv6 或 onion)</translation>
    </message>
    <message>
        <source>Relay non-P2SH multisig (default: %u)</source>
        <translation>转发非 P2SH 的多重签名交易 (默认：%u)</translation>
    </message>
    <message>
        <source>Serve blocks and transactions filtered by bloom filters (default: %u)</source>
        <translation>提供经布隆过滤器筛选的区块和交易 (默认：%u)</translation>
    </message>
    <message>
        <source>Listen for connections on this port (default: %u or testnet: %u)</source>
        <translation>在此端口监听连接 (默认：%u，测试网：%u)</translation>
    </message>
    <message>
        <source>Connect through this SOCKS5 proxy</source>
        <translation>通过此 SOCKS5 代理连接</translation>
    </message>
    <message>
        <source>Use random credentials for every proxy connection, which isolates Tor streams (default: %u)</source>
        <translation>每个代理连接都使用随机凭据，以隔离 Tor 数据流 (默认：%u)</translation>
    </message>
    <message>
        <source>Connect to this node to fetch peer addresses, then disconnect</source>
        <translation>连接此节点获取节点地址，然后断开</translation>
    </message>
    <message>
        <source>Connection timeout in milliseconds (minimum: 1, default: %d)</source>
        <translation>连接超时的毫秒数 (最小：1，默认：%d)</translation>
    </message>
    <message>
        <source>Password of the Tor control port (default: empty)</source>
        <translation>Tor 控制端口的密码 (默认：空)</translation>
    </message>
    <message>
        <source>Map the listening port by UPnP (default: %u)</source>
        <translation>通过 UPnP 映射监听端口 (默认：%u)</translation>
    </message>
    <message>
        <source>Bind to this address and whitelist the peers that connect to it. Use [host]:port notation for IPv6</source>
        <translation>绑定此地址，并将连接到它的节点列入白名单。IPv6 请使用 [host]:port 的写法</translation>
    </message>
    <message>
        <source>Whitelist the peers of this netmask or IP address. Can be given several times.</source>
        <translation>将此子网或 IP 地址的节点列入白名单。可多次指定。</translation>
    </message>
    <message>
        <source>Whitelisted peers are never banned for misbehaviour, and their transactions are always relayed</source>
        <translation>白名单节点不会因违规被禁止，其交易总会被转发</translation>
    </message>
    <message>
        <source>Accept relayed transactions from whitelisted peers even when not relaying transactions (default: %d)</source>
        <translation>即使不转发交易，也接受白名单节点转发来的交易 (默认：%d)</translation>
    </message>
    <message>
        <source>Relay the transactions of whitelisted peers even when they break the local relay policy (default: %d)</source>
        <translation>即使违反本地转发策略，也转发白名单节点的交易 (默认：%d)</translation>
    </message>
    <message>
        <source>Keep outbound traffic below this target (in MiB per 24h), 0 = no limit (default: %d)</source>
        <translation>使传出流量低于此目标 (每 24 小时的 MiB 数)，0 = 不限 (默认：%d)</translation>
    </message>
    <message>
        <source>Wallet options:</source>
        <translation>钱包选项：</translation>
    </message>
    <message>
        <source>Do not load the wallet; wallet RPC calls are disabled</source>
        <translation>不加载钱包，并禁用钱包的 RPC 调用</translation>
    </message>
    <message>
        <source>Key pool size (default: %u)</source>
        <translation>密钥池大小 (默认：%u)</translation>
    </message>
    <message>
        <source>Fee rate (in %s/KB) used when the fee estimation lacks data, and the most that is proposed while blocks have room (default: %s)</source>
        <translation>手续费估算缺少数据时使用的费率 (单位 %s/KB)，也是区块有空位时建议的最高费率 (默认：%s)</translation>
    </message>
    <message>
        <source>Fee rates (in %s/KB) below this count as zero fee when creating transactions (default: %s)</source>
        <translation>创建交易时，低于此值的费率 (单位 %s/KB) 视为零手续费 (默认：%s)</translation>
    </message>
    <message>
        <source>Fee rate (in %s/KB) added to sent transactions (default: %s)</source>
        <translation>所发送交易的费率 (单位 %s/KB) (默认：%s)</translation>
    </message>
    <message>
        <source>Rescan the block chain for missing wallet transactions at start-up</source>
        <translation>启动时重新扫描区块链，查找缺失的钱包交易</translation>
    </message>
    <message>
        <source>Try to recover the private keys from a corrupt wallet.dat at start-up</source>
        <translation>启动时尝试从损坏的 wallet.dat 中恢复私钥</translation>
    </message>
    <message>
        <source>Send transactions without a fee when possible (default: %u)</source>
        <translation>尽可能以零手续费发送交易 (默认：%u)</translation>
    </message>
    <message>
        <source>Spend unconfirmed change (default: %u)</source>
        <translation>花费未确认的找零 (默认：%u)</translation>
    </message>
    <message>
        <source>When paytxfee is not set, pay enough fee to begin confirmation within n blocks on average (default: %u)</source>
        <translation>未设置 paytxfee 时，支付足够的手续费，使交易平均在 n 个区块内开始确认 (默认：%u)</translation>
    </message>
    <message>
        <source>Maximum total fee (in %s) of one wallet transaction (default: %s)</source>
        <translation>单笔钱包交易的最高手续费总额 (单位 %s) (默认：%s)</translation>
    </message>
    <message>
        <source>Use hierarchical deterministic keys after BIP39/BIP44. Only has effect during wallet creation/first start</source>
        <translation>使用 BIP39/BIP44 分层确定性密钥。仅在创建钱包/首次启动时有效</translation>
    </message>
    <message>
        <source>BIP39 mnemonic for the HD wallet. Only has effect during wallet creation/first start (default: randomly generated)</source>
        <translation>HD 钱包的 BIP39 助记词。仅在创建钱包/首次启动时有效 (默认：随机生成)</translation>
    </message>
    <message>
        <source>Passphrase of the mnemonic. Only has effect during wallet creation/first start (default: empty string)</source>
        <translation>助记词的密码。仅在创建钱包/首次启动时有效 (默认：空字符串)</translation>
    </message>
    <message>
        <source>Seed for the HD wallet (should be in hex). Only has effect during wallet creation/first start (default: randomly generated)</source>
        <translation>HD 钱包的种子 (十六进制)。仅在创建钱包/首次启动时有效 (默认：随机生成)</translation>
    </message>
    <message>
        <source>Upgrade the wallet to the latest format at start-up</source>
        <translation>启动时将钱包升级到最新格式</translation>
    </message>
    <message>
        <source>Wallet file (within the data directory)</source>
        <translation>钱包文件 (位于数据目录中)</translation>
    </message>
    <message>
        <source>(default: %s)</source>
        <translation>(默认：%s)</translation>
    </message>
    <message>
        <source>The wallet broadcasts its transactions</source>
        <translation>钱包广播自己的交易</translation>
    </message>
    <message>
        <source>Run this command when a wallet transaction changes (%%s in cmd is replaced by TxID)</source>
        <translation>钱包交易变化时运行此命令 (命令中的 %%s 会被替换为交易 ID)</translation>
    </message>
    <message>
        <source>Delete all wallet transactions and recover them through -rescan at start-up</source>
        <translation>启动时删除所有钱包交易，并通过 -rescan 恢复</translation>
    </message>
    <message>
        <source>(1 = keep tx meta data e.g. account owner and payment request information, 2 = drop tx meta data)</source>
        <translation>(1 = 保留账户所有者、付款请求信息等交易元数据，2 = 丢弃交易元数据)</translation>
    </message>
    <message>
        <source>Number of automatic wallet backups (default: %u)</source>
        <translation>钱包自动备份的数量 (默认：%u)</translation>
    </message>
    <message>
        <source>Full path of the directory for automatic wallet backups (must exist)</source>
        <translation>钱包自动备份目录的完整路径 (必须已存在)</translation>
    </message>
    <message>
        <source>Keep the passphrase in KeePass 2 through the KeePassHttp plugin (default: %u)</source>
        <translation>通过 KeePassHttp 插件将密码保存在 KeePass 2 中 (默认：%u)</translation>
    </message>
    <message>
        <source>Port of KeePassHttp (default: %u)</source>
        <translation>KeePassHttp 的端口 (默认：%u)</translation>
    </message>
    <message>
        <source>KeePassHttp key for AES-encrypted communication with KeePass</source>
        <translation>与 KeePass 进行 AES 加密通信的 KeePassHttp 密钥</translation>
    </message>
    <message>
        <source>KeePassHttp id of the established association</source>
        <translation>已建立关联的 KeePassHttp ID</translation>
    </message>
    <message>
        <source>Name from which the URL of the KeePass entry that holds the wallet passphrase is built</source>
        <translation>用于生成保存钱包密码的 KeePass 条目网址的名称</translation>
    </message>
    <message>
        <source>Wallet window title</source>
        <translation>钱包窗口的标题</translation>
    </message>
    <message>
        <source>ZeroMQ notification options:</source>
        <translation>ZeroMQ 通知选项：</translation>
    </message>
    <message>
        <source>Enable publish hash block in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 发布区块哈希</translation>
    </message>
    <message>
        <source>Enable publish hash transaction in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 发布交易哈希</translation>
    </message>
    <message>
        <source>Enable publish hash transaction (locked via Quicklock) in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 发布 (经闪锁锁定的) 交易哈希</translation>
    </message>
    <message>
        <source>Enable publish raw block in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 发布原始区块</translation>
    </message>
    <message>
        <source>Enable publish raw transaction in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 发布原始交易</translation>
    </message>
    <message>
        <source>Enable publish raw transaction (locked via Quicklock) in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 发布 (经闪锁锁定的) 原始交易</translation>
    </message>
    <message>
        <source>Debugging/Testing options:</source>
        <translation>调试/测试选项：</translation>
    </message>
    <message>
        <source>Append a comment to the user agent string</source>
        <translation>在用户代理字符串后附加注释</translation>
    </message>
    <message>
        <source>Number of recent blocks verified at start-up (default: %u, 0 = all)</source>
        <translation>启动时验证的最近区块数 (默认：%u，0 = 全部)</translation>
    </message>
    <message>
        <source>Thoroughness of that verification (0-4, default: %u)</source>
        <translation>该验证的彻底程度 (0-4，默认：%u)</translation>
    </message>
    <message>
        <source>Output debugging information (default: %u, supplying &lt;category&gt; is optional)</source>
        <translation>输出调试信息 (默认：%u，&lt;category&gt; 可省略)</translation>
    </message>
    <message>
        <source>If &lt;category&gt; is not supplied or if &lt;category&gt; = 1, output all debugging information.</source>
        <translation>如果省略 &lt;category&gt; 或 &lt;category&gt; = 1，则输出所有调试信息。</translation>
    </message>
    <message>
        <source>&lt;category&gt; can be:</source>
        <translation>&lt;category&gt; 可以是：</translation>
    </message>
    <message>
        <source>Generate coins (default: %u)</source>
        <translation>挖矿 (默认：%u)</translation>
    </message>
    <message>
        <source>Number of mining threads (-1 = all cores, default: %d)</source>
        <translation>挖矿线程数 (-1 = 所有核心，默认：%d)</translation>
    </message>
    <message>
        <source>Show the debugging options, too (usage: --help -help-debug)</source>
        <translation>同时显示调试选项 (用法：--help -help-debug)</translation>
    </message>
    <message>
        <source>Include IP addresses in debug output (default: %u)</source>
        <translation>在调试输出中包含 IP 地址 (默认：%u)</translation>
    </message>
    <message>
        <source>Begin lines of debug output with a timestamp (default: %u)</source>
        <translation>在每行调试输出前加上时间戳 (默认：%u)</translation>
    </message>
    <message>
        <source>Fee rates (in %s/KB) below this count as zero fee for relaying, mining and transaction creation (default: %s)</source>
        <translation>转发、挖矿和创建交易时，低于此值的费率 (单位 %s/KB) 视为零手续费 (默认：%s)</translation>
    </message>
    <message>
        <source>Send trace and debug output to the console instead of debug.log</source>
        <translation>将跟踪和调试信息输出到控制台而非 debug.log</translation>
    </message>
    <message>
        <source>Send trace and debug output to debug.log (default: %u)</source>
        <translation>将跟踪和调试信息输出到 debug.log (默认：%u)</translation>
    </message>
    <message>
        <source>Shrink debug.log at start-up (default: 1 when no -debug)</source>
        <translation>启动时缩减 debug.log (默认：没有 -debug 时为 1)</translation>
    </message>
    <message>
        <source>Disable all Kova specific functionality (Masternodes, Mixwell, Quicklock, Governance) (0-1, default: %u)</source>
        <translation>禁用 Kova 的所有特有功能 (主节点、混维、闪锁、治理) (0-1，默认：%u)</translation>
    </message>
    <message>
        <source>Masternode options:</source>
        <translation>主节点选项：</translation>
    </message>
    <message>
        <source>Enable the client to act as a masternode (0-1, default: %u)</source>
        <translation>让客户端作为主节点运行 (0-1，默认：%u)</translation>
    </message>
    <message>
        <source>Masternode configuration file (default: %s)</source>
        <translation>主节点配置文件 (默认：%s)</translation>
    </message>
    <message>
        <source>Lock masternodes from masternode configuration file (default: %u)</source>
        <translation>锁定主节点配置文件中的主节点抵押金 (默认：%u)</translation>
    </message>
    <message>
        <source>The masternode private key</source>
        <translation>主节点的私钥</translation>
    </message>
    <message>
        <source>Mixwell options:</source>
        <translation>混维选项：</translation>
    </message>
    <message>
        <source>Enable use of automated Mixwell for funds stored in this wallet (0-1, default: %u)</source>
        <translation>对此钱包中的资金自动使用混维 (0-1，默认：%u)</translation>
    </message>
    <message>
        <source>Enable multiple Mixwell mixing sessions per block, experimental (0-1, default: %u)</source>
        <translation>允许每个区块内进行多次混维会话，试验性功能 (0-1，默认：%u)</translation>
    </message>
    <message>
        <source>Use N separate masternodes for each denominated input to mix funds (2-16, default: %u)</source>
        <translation>每个面额输入经过 N 个不同的主节点混合 (2-16，默认：%u)</translation>
    </message>
    <message>
        <source>Keep N KOVA anonymized (default: %u)</source>
        <translation>保持 N KOVA 匿名 (默认：%u)</translation>
    </message>
    <message>
        <source>Provide liquidity to Mixwell by infrequently mixing coins on a continual basis (0-100, default: %u, 1=very frequent, high fees, 100=very infrequent, low fees)</source>
        <translation>持续而不频繁地混币，为混维提供流动性 (0-100，默认：%u，1=非常频繁、手续费高，100=很不频繁、手续费低)</translation>
    </message>
    <message>
        <source>Quicklock options:</source>
        <translation>闪锁选项：</translation>
    </message>
    <message>
        <source>Enable Quicklock, show confirmations for locked transactions (0-1, default: %u)</source>
        <translation>启用闪锁，显示已锁定交易的确认数 (0-1，默认：%u)</translation>
    </message>
    <message>
        <source>Show N confirmations for a successfully locked transaction (0-60, default: %u)</source>
        <translation>为成功锁定的交易显示 N 个确认 (0-60，默认：%u)</translation>
    </message>
    <message>
        <source>Run this command when a wallet transaction is locked by Quicklock (%%s in cmd is replaced by TxID)</source>
        <translation>钱包交易被闪锁锁定时运行此命令 (命令中的 %%s 会被替换为交易 ID)</translation>
    </message>
    <message>
        <source>Node relay options:</source>
        <translation>节点转发选项：</translation>
    </message>
    <message>
        <source>Minimum bytes per signature operation in relayed and mined transactions (default: %u)</source>
        <translation>转发和打包的交易中每个签名操作的最少字节数 (默认：%u)</translation>
    </message>
    <message>
        <source>Relay and mine data-carrier transactions (default: %u)</source>
        <translation>转发并打包携带数据的交易 (默认：%u)</translation>
    </message>
    <message>
        <source>Maximum size of data in relayed and mined data-carrier transactions (default: %u)</source>
        <translation>转发和打包的交易所携带数据的最大大小 (默认：%u)</translation>
    </message>
    <message>
        <source>Allow transactions in the memory pool to be replaced (default: %u)</source>
        <translation>允许替换内存池中的交易 (默认：%u)</translation>
    </message>
    <message>
        <source>Block creation options:</source>
        <translation>区块创建选项：</translation>
    </message>
    <message>
        <source>Minimum block size in bytes (default: %u)</source>
        <translation>区块的最小字节数 (默认：%u)</translation>
    </message>
    <message>
        <source>Maximum block size in bytes (default: %d)</source>
        <translation>区块的最大字节数 (默认：%d)</translation>
    </message>
    <message>
        <source>Maximum size of high-priority or low-fee transactions in bytes (default: %d)</source>
        <translation>高优先级或低手续费交易的最大字节数 (默认：%d)</translation>
    </message>
    <message>
        <source>RPC server options:</source>
        <translation>RPC 服务器选项：</translation>
    </message>
    <message>
        <source>Accept command-line and JSON-RPC commands</source>
        <translation>接受命令行和 JSON-RPC 命令</translation>
    </message>
    <message>
        <source>Accept public REST requests (default: %u)</source>
        <translation>接受公开的 REST 请求 (默认：%u)</translation>
    </message>
    <message>
        <source>Listen for JSON-RPC on this address. Use [host]:port notation for IPv6. Can be given several times (default: bind to all interfaces)</source>
        <translation>在此地址监听 JSON-RPC。IPv6 请使用 [host]:port 的写法。可多次指定 (默认：绑定所有接口)</translation>
    </message>
    <message>
        <source>Location of the auth cookie (default: data dir)</source>
        <translation>认证 cookie 的位置 (默认：数据目录)</translation>
    </message>
    <message>
        <source>User name for JSON-RPC</source>
        <translation>JSON-RPC 的用户名</translation>
    </message>
    <message>
        <source>Password for JSON-RPC</source>
        <translation>JSON-RPC 的密码</translation>
    </message>
    <message>
        <source>User name and hashed password for JSON-RPC, &lt;USERNAME&gt;:&lt;SALT&gt;$&lt;HASH&gt;. Can be given several times</source>
        <translation>JSON-RPC 的用户名和密码哈希，&lt;USERNAME&gt;:&lt;SALT&gt;$&lt;HASH&gt;。可多次指定</translation>
    </message>
    <message>
        <source>Listen for JSON-RPC on this port (default: %u or testnet: %u)</source>
        <translation>在此端口监听 JSON-RPC (默认：%u，测试网：%u)</translation>
    </message>
    <message>
        <source>Allow JSON-RPC from this source: a single IP, a network/netmask or a network/CIDR. Can be given several times</source>
        <translation>允许来自此来源的 JSON-RPC：单个 IP、网络/子网掩码或网络/CIDR。可多次指定</translation>
    </message>
    <message>
        <source>Number of threads that serve RPC calls (default: %d)</source>
        <translation>处理 RPC 调用的线程数 (默认：%d)</translation>
    </message>
    <message>
        <source>Copyright (C) %i The Kova Core developers</source>
        <translation>版权所有 (C) %i Kova Core 开发者</translation>
    </message>
    <message>
        <source>This is experimental software.</source>
        <translation>这是试验性的软件。</translation>
    </message>
    <message>
        <source>Distributed under the MIT software license, see the accompanying file COPYING or &lt;https://opensource.org/licenses/MIT&gt;.</source>
        <translation>依据 MIT 软件许可证发布，详见随附的 COPYING 文件或 &lt;https://opensource.org/licenses/MIT&gt;。</translation>
    </message>
    <message>
        <source>This program uses the OpenSSL toolkit &lt;https://www.openssl.org/&gt; with cryptographic software written by Eric Young, and UPnP software written by Thomas Bernard.</source>
        <translation>本程序使用了 OpenSSL 工具包 &lt;https://www.openssl.org/&gt;、Eric Young 编写的加密软件，以及 Thomas Bernard 编写的 UPnP 软件。</translation>
    </message>
    <message>
        <source>Unable to start HTTP server. See debug log for details.</source>
        <translation>无法启动 HTTP 服务器，详情请见调试日志。</translation>
    </message>
    <message>
        <source>Pruning blockstore...</source>
        <translation>正在修剪区块存储...</translation>
    </message>
    <message>
        <source>Unable to sign spork message, wrong key?</source>
        <translation>无法为 spork 消息签名，密钥是否有误？</translation>
    </message>
    <message>
        <source>Prune mode is incompatible with -txindex.</source>
        <translation>修剪模式与 -txindex 不兼容。</translation>
    </message>
    <message>
        <source>Rescans are not possible in pruned mode. You will need to use -reindex which will download the whole blockchain again.</source>
        <translation>修剪模式下无法重新扫描。您需要使用 -reindex，这将重新下载整个区块链。</translation>
    </message>
    <message>
        <source>Not enough file descriptors available.</source>
        <translation>可用的文件描述符不足。</translation>
    </message>
    <message>
        <source>Reducing -maxconnections from %d to %d, because of system limitations.</source>
        <translation>由于系统限制，-maxconnections 已从 %d 降为 %d。</translation>
    </message>
    <message>
        <source>Unsupported argument -debugnet ignored, use -debug=net.</source>
        <translation>已忽略不支持的参数 -debugnet，请使用 -debug=net。</translation>
    </message>
    <message>
        <source>Unsupported argument -socks found. Setting SOCKS version isn&apos;t possible anymore, only SOCKS5 proxies are supported.</source>
        <translation>发现不支持的参数 -socks。已不能再设置 SOCKS 版本，只支持 SOCKS5 代理。</translation>
    </message>
    <message>
        <source>Unsupported argument -tor found, use -onion.</source>
        <translation>发现不支持的参数 -tor，请使用 -onion。</translation>
    </message>
    <message>
        <source>Unsupported argument -benchmark ignored, use -debug=bench.</source>
        <translation>已忽略不支持的参数 -benchmark，请使用 -debug=bench。</translation>
    </message>
    <message>
        <source>Unsupported argument -whitelistalwaysrelay ignored, use -whitelistrelay and/or -whitelistforcerelay.</source>
        <translation>已忽略不支持的参数 -whitelistalwaysrelay，请使用 -whitelistrelay 和/或 -whitelistforcerelay。</translation>
    </message>
    <message>
        <source>-maxmempool must be at least %d MB</source>
        <translation>-maxmempool 至少须为 %d MB</translation>
    </message>
    <message>
        <source>Prune cannot be configured with a negative value.</source>
        <translation>修剪不能配置为负值。</translation>
    </message>
    <message>
        <source>Prune configured below the minimum of %d MiB.  Please use a higher number.</source>
        <translation>修剪的配置低于最小值 %d MiB，请使用更大的数值。</translation>
    </message>
    <message>
        <source>Invalid amount for -minrelaytxfee=&lt;amount&gt;: &apos;%s&apos;</source>
        <translation>-minrelaytxfee=&lt;amount&gt; 的金额无效：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Invalid amount for -mintxfee=&lt;amount&gt;: &apos;%s&apos;</source>
        <translation>-mintxfee=&lt;amount&gt; 的金额无效：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Invalid amount for -fallbackfee=&lt;amount&gt;: &apos;%s&apos;</source>
        <translation>-fallbackfee=&lt;amount&gt; 的金额无效：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>-fallbackfee is set very high! This is the transaction fee you may pay when fee estimates are not available.</source>
        <translation>-fallbackfee 设置得非常高！这是无法估算手续费时您可能支付的手续费。</translation>
    </message>
    <message>
        <source>Invalid amount for -paytxfee=&lt;amount&gt;: &apos;%s&apos;</source>
        <translation>-paytxfee=&lt;amount&gt; 的金额无效：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>-paytxfee is set very high! This is the transaction fee you will pay if you send a transaction.</source>
        <translation>-paytxfee 设置得非常高！这是您发送交易时将支付的手续费。</translation>
    </message>
    <message>
        <source>Invalid amount for -paytxfee=&lt;amount&gt;: &apos;%s&apos; (must be at least %s)</source>
        <translation>-paytxfee=&lt;amount&gt; 的金额无效：&apos;%s&apos; (至少须为 %s)</translation>
    </message>
    <message>
        <source>Invalid amount for -maxtxfee=&lt;amount&gt;: &apos;%s&apos;</source>
        <translation>-maxtxfee=&lt;amount&gt; 的金额无效：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>-maxtxfee is set very high! Fees this large could be paid on a single transaction.</source>
        <translation>-maxtxfee 设置得非常高！单笔交易就可能支付这么高的手续费。</translation>
    </message>
    <message>
        <source>Invalid amount for -maxtxfee=&lt;amount&gt;: &apos;%s&apos; (must be at least the minrelay fee of %s to prevent stuck transactions)</source>
        <translation>-maxtxfee=&lt;amount&gt; 的金额无效：&apos;%s&apos; (至少须为最低转发手续费 %s，以免交易卡住)</translation>
    </message>
    <message>
        <source>Cannot obtain a lock on data directory %s. Kova Core is probably already running.</source>
        <translation>无法锁定数据目录 %s。Kova Core 可能已在运行。</translation>
    </message>
    <message>
        <source>Initialization sanity check failed. Kova Core is shutting down.</source>
        <translation>初始化自检失败，Kova Core 即将关闭。</translation>
    </message>
    <message>
        <source>Zapping all transactions from wallet...</source>
        <translation>正在清除钱包中的所有交易...</translation>
    </message>
    <message>
        <source>Error loading wallet.dat: Wallet corrupted</source>
        <translation>加载 wallet.dat 时出错：钱包已损坏</translation>
    </message>
    <message>
        <source>Error reading wallet.dat! All keys read correctly, but transaction data or address book entries might be missing or incorrect.</source>
        <translation>读取 wallet.dat 时出错！所有密钥均已正确读取，但交易数据或地址簿条目可能缺失或有误。</translation>
    </message>
    <message>
        <source>Error loading wallet.dat: Wallet requires newer version of Kova Core</source>
        <translation>加载 wallet.dat 时出错：此钱包需要更新版本的 Kova Core</translation>
    </message>
    <message>
        <source>Wallet needed to be rewritten: restart Kova Core to complete</source>
        <translation>钱包需要重写：请重启 Kova Core 以完成</translation>
    </message>
    <message>
        <source>Error loading wallet.dat</source>
        <translation>加载 wallet.dat 时出错</translation>
    </message>
    <message>
        <source>Cannot downgrade wallet</source>
        <translation>无法降级钱包</translation>
    </message>
    <message>
        <source>-mnemonic and -hdseed are ignored: %s exists already and was not made from them</source>
        <translation>已忽略 -mnemonic 和 -hdseed：%s 已经存在，且并非由它们生成</translation>
    </message>
    <message>
        <source>-mnemonic and -hdseed need -usehd=1</source>
        <translation>-mnemonic 和 -hdseed 需要 -usehd=1</translation>
    </message>
    <message>
        <source>Mnemonic passphrase is too long, must be at most 256 characters</source>
        <translation>助记词密码过长，最多 256 字节</translation>
    </message>
    <message>
        <source>The value of -hdseed must be an even number of hexadecimal digits</source>
        <translation>-hdseed 的值必须是偶数个十六进制数字</translation>
    </message>
    <message>
        <source>Cannot write default address</source>
        <translation>无法写入默认地址</translation>
    </message>
    <message>
        <source>Error loading %s: You can&apos;t enable HD on a already existing non-HD wallet</source>
        <translation>加载 %s 时出错：不能在已有的非 HD 钱包上启用 HD</translation>
    </message>
    <message>
        <source>Error loading %s: You can&apos;t disable HD on a already existing HD wallet</source>
        <translation>加载 %s 时出错：不能在已有的 HD 钱包上禁用 HD</translation>
    </message>
    <message>
        <source>Prune: last wallet synchronisation goes beyond pruned data. You need to -reindex (download the whole blockchain again in case of pruned node)</source>
        <translation>修剪：钱包上次同步的位置早于已修剪的数据。您需要使用 -reindex (修剪节点将重新下载整个区块链)</translation>
    </message>
    <message>
        <source>Rescanning...</source>
        <translation>正在重新扫描...</translation>
    </message>
    <message>
        <source>A block cannot be read, so the wallet may lack transactions. Restart with -reindex to repair the block files.</source>
        <translation>有区块无法读取，钱包可能缺少交易。请使用 -reindex 重启以修复区块文件。</translation>
    </message>
    <message>
        <source>Wallet %s resides outside data directory %s</source>
        <translation>钱包 %s 位于数据目录 %s 之外</translation>
    </message>
    <message>
        <source>Verifying wallet...</source>
        <translation>正在验证钱包...</translation>
    </message>
    <message>
        <source>wallet.dat corrupt, salvage failed</source>
        <translation>wallet.dat 已损坏，抢救失败</translation>
    </message>
    <message>
        <source>Loading wallet...</source>
        <translation>正在加载钱包...</translation>
    </message>
    <message>
        <source>Make sure to encrypt your wallet and delete all non-encrypted backups after you verified that wallet works!</source>
        <translation>确认钱包可用后，请务必加密钱包并删除所有未加密的备份！</translation>
    </message>
    <message>
        <source>Analyzing transactions,please wait...</source>
        <translation>正在分析交易，请稍候...</translation>
    </message>
    <message>
        <source>Importing...</source>
        <translation>正在导入...</translation>
    </message>
    <message>
        <source>Error: A fatal internal error occurred, see debug.log for details</source>
        <translation>错误：发生致命的内部错误，详情请见 debug.log</translation>
    </message>
    <message>
        <source>Error: Disk space is low!</source>
        <translation>错误：磁盘空间不足！</translation>
    </message>
    <message>
        <source>Warning: unknown new rules activated (versionbit %i)</source>
        <translation>警告：未知的新规则已激活 (版本位 %i)</translation>
    </message>
    <message>
        <source>Warning: Unknown block versions being mined! It&apos;s possible unknown rules are in effect</source>
        <translation>警告：有未知版本的区块正在被挖出！可能有未知的规则已生效</translation>
    </message>
    <message>
        <source>The wallet is encrypted, but its file may still hold old copies of the keys that are not: it could not be rewritten. This will be tried again at the next start. Make sure that there is room on the disk.</source>
        <translation>钱包已加密，但文件无法重写，其中可能仍留有未加密的旧密钥。下次启动时将重试。请确保磁盘有足够的空间。</translation>
    </message>
    <message>
        <source>Some keys of this wallet were lost with a damaged part of its file. They follow from its seed: unlock the wallet once and restart the program. It will then look for payments to them.</source>
        <translation>此钱包的部分密钥随文件的损坏部分一同丢失。它们可由种子推导：请解锁一次钱包并重启程序，程序随后会查找付给这些密钥的款项。</translation>
    </message>
    <message>
        <source>Loading wallet... (%3.2f %%)</source>
        <translation>正在加载钱包... (%3.2f %%)</translation>
    </message>
    <message>
        <source>Mixwell requires a collateral transaction and could not locate an acceptable input!</source>
        <translation>混维需要一笔抵押交易，但找不到合适的输入！</translation>
    </message>
    <message>
        <source>Unable to sign collateral transaction!</source>
        <translation>无法为抵押交易签名！</translation>
    </message>
    <message>
        <source>Mixwell uses exact denominated amounts to send funds, you might simply need to anonymize some more coins.</source>
        <translation>混维使用精确的面额付款，您可能只需再匿名一些币。</translation>
    </message>
    <message>
        <source>Quicklock requires inputs with at least %d confirmations, you might need to wait a few minutes and try again.</source>
        <translation>闪锁要求输入至少有 %d 个确认，您可能需要等待几分钟后重试。</translation>
    </message>
    <message>
        <source>Please transfer at least 0.01 KOVA to address(%s).</source>
        <translation>请向地址 (%s) 转入至少 0.01 KOVA。</translation>
    </message>
    <message>
        <source>Transactions of assets cannot be funded</source>
        <translation>无法为资产交易注资</translation>
    </message>
    <message>
        <source>Wasn&apos;t able to create wallet backup folder %s!</source>
        <translation>无法创建钱包备份文件夹 %s！</translation>
    </message>
    <message>
        <source>Failed to create backup %s!</source>
        <translation>无法创建备份 %s！</translation>
    </message>
    <message>
        <source>Wallet is locked, can&apos;t replenish keypool! Automatic backups and mixing are disabled, please unlock your wallet to replenish keypool.</source>
        <translation>钱包已锁定，无法补充密钥池！自动备份和混币已禁用，请解锁钱包以补充密钥池。</translation>
    </message>
    <message>
        <source>Failed to create backup, error: %s</source>
        <translation>无法创建备份，错误：%s</translation>
    </message>
    <message>
        <source>Failed to delete backup, error: %s</source>
        <translation>无法删除备份，错误：%s</translation>
    </message>
    <message>
        <source>Error initializing wallet database environment %s!</source>
        <translation>初始化钱包数据库环境 %s 时出错！</translation>
    </message>
    <message>
        <source>Wallet file %s is missing, but there is an unfinished copy of it, %s. Restore the wallet from a backup, or rename the copy.</source>
        <translation>钱包文件 %s 不存在，但有一份未完成的副本 %s。请从备份恢复钱包，或重命名该副本。</translation>
    </message>
    <message>
        <source>Warning: wallet.dat corrupt, data salvaged! Original wallet.dat saved as wallet.{timestamp}.bak in %s; if your balance or transactions are incorrect you should restore from a backup.</source>
        <translation>警告：wallet.dat 已损坏，数据已抢救！原 wallet.dat 已保存为 %s 中的 wallet.{timestamp}.bak；如果余额或交易不正确，请从备份恢复。</translation>
    </message>
    <message>
        <source>ZeroMQ cannot publish at %s, so nothing is published</source>
        <translation>ZeroMQ 无法在 %s 发布，因此不会发布任何内容</translation>
    </message>
    <message>
        <source>Warning: incorrect parameter -walletbackupsdir, path must exist! Using default path.</source>
        <translation>警告：参数 -walletbackupsdir 不正确，该路径必须存在！将使用默认路径。</translation>
    </message>
    <message>
        <source>Already have that input.</source>
        <translation>已有该输入。</translation>
    </message>
    <message>
        <source>No matching denominations found for mixing.</source>
        <translation>未找到可供混币的相同面额。</translation>
    </message>
    <message>
        <source>Entries are full.</source>
        <translation>条目已满。</translation>
    </message>
    <message>
        <source>Not compatible with existing transactions.</source>
        <translation>与现有交易不兼容。</translation>
    </message>
    <message>
        <source>Transaction fees are too high.</source>
        <translation>交易手续费过高。</translation>
    </message>
    <message>
        <source>Collateral not valid.</source>
        <translation>抵押无效。</translation>
    </message>
    <message>
        <source>Input is not valid.</source>
        <translation>输入无效。</translation>
    </message>
    <message>
        <source>Invalid script detected.</source>
        <translation>检测到无效的脚本。</translation>
    </message>
    <message>
        <source>Transaction not valid.</source>
        <translation>交易无效。</translation>
    </message>
    <message>
        <source>Entry exceeds maximum size.</source>
        <translation>条目超出大小上限。</translation>
    </message>
    <message>
        <source>Not in the Masternode list.</source>
        <translation>不在主节点列表中。</translation>
    </message>
    <message>
        <source>Incompatible mode.</source>
        <translation>模式不兼容。</translation>
    </message>
    <message>
        <source>Non-standard public key detected.</source>
        <translation>检测到非标准公钥。</translation>
    </message>
    <message>
        <source>This is not a Masternode.</source>
        <translation>这不是主节点。</translation>
    </message>
    <message>
        <source>Masternode queue is full.</source>
        <translation>主节点队列已满。</translation>
    </message>
    <message>
        <source>Last Mixwell was too recent.</source>
        <translation>距上次混维时间太短。</translation>
    </message>
    <message>
        <source>Session not complete!</source>
        <translation>会话人数未满！</translation>
    </message>
    <message>
        <source>Missing input transaction information.</source>
        <translation>缺少输入交易的信息。</translation>
    </message>
    <message>
        <source>Incompatible version.</source>
        <translation>版本不兼容。</translation>
    </message>
    <message>
        <source>No errors detected.</source>
        <translation>未发现错误。</translation>
    </message>
    <message>
        <source>Transaction created successfully.</source>
        <translation>交易创建成功。</translation>
    </message>
    <message>
        <source>Your entries added successfully.</source>
        <translation>您的条目已成功添加。</translation>
    </message>
    <message>
        <source>Unknown response.</source>
        <translation>未知的响应。</translation>
    </message>
    <message>
        <source>Synchronizing block data</source>
        <translation>正在同步区块数据</translation>
    </message>
    <message>
        <source>Transaction amounts must be positive</source>
        <translation>交易金额必须为正数</translation>
    </message>
    <message>
        <source>Invalid locked month (min: 0, max: 120)</source>
        <translation>无效的锁定月数 (最少 0，最多 120)</translation>
    </message>
    <message>
        <source>Unable to locate enough Mixwell denominated funds for this transaction.</source>
        <translation>没有足够的混维面额资金用于此交易。</translation>
    </message>
    <message>
        <source>Unable to locate enough Mixwell non-denominated funds for this transaction that are not equal 1000 KOVA.</source>
        <translation>没有足够的、金额不等于 1000 KOVA 的混维非面额资金用于此交易。</translation>
    </message>
    <message>
        <source>Unable to locate enough funds for this transaction that are not equal 1000 KOVA.</source>
        <translation>没有足够的、金额不等于 1000 KOVA 的资金用于此交易。</translation>
    </message>
    <message>
        <source>Reach the current change limit,please try again later.</source>
        <translation>已达到当前的找零次数上限，请稍后重试。</translation>
    </message>
    <message>
        <source>Insufficient funds.</source>
        <translation>余额不足。</translation>
    </message>
    <message>
        <source>Quicklock doesn&apos;t support sending high values of transaction inputs yet. Values of transaction inputs are currently limited to %1 KOVA.</source>
        <translation>闪锁暂不支持输入金额很高的交易。交易的输入金额目前以 %1 KOVA 为限。</translation>
    </message>
    <message>
        <source>Signing transaction failed</source>
        <translation>交易签名失败</translation>
    </message>
    <message>
        <source>Transaction too large</source>
        <translation>交易过大</translation>
    </message>
    <message>
        <source>Transaction reserver is too large</source>
        <translation>交易的附加数据过大</translation>
    </message>
    <message>
        <source>Transaction too large for fee policy</source>
        <translation>交易过大，不符合手续费规则</translation>
    </message>
    <message>
        <source>Transaction amount too small</source>
        <translation>交易金额太小</translation>
    </message>
    <message>
        <source>The transaction amount is too small to pay the fee</source>
        <translation>交易金额太小，不足以支付手续费</translation>
    </message>
    <message>
        <source>The transaction amount is too small to send after the fee has been deducted</source>
        <translation>扣除手续费后的交易金额太小，无法发送</translation>
    </message>
    <message>
        <source>Cannot get admin address</source>
        <translation>无法获取管理员地址</translation>
    </message>
    <message>
        <source>Cannot get app info by app id</source>
        <translation>无法按应用 ID 获取应用信息</translation>
    </message>
    <message>
        <source>Register app need 1 admin only</source>
        <translation>注册应用只能有 1 个管理员</translation>
    </message>
    <message>
        <source>Cannot get asset info by asset id</source>
        <translation>无法按资产 ID 获取资产信息</translation>
    </message>
    <message>
        <source>Get candy information failed</source>
        <translation>获取糖果信息失败</translation>
    </message>
    <message>
        <source>Asset transfer transaction can use locked function only</source>
        <translation>只有资产转让交易可以使用锁定功能</translation>
    </message>
    <message>
        <source>Please transfer at least 0.01 KOVA to wallet.</source>
        <translation>请向钱包转入至少 0.01 KOVA。</translation>
    </message>
    <message>
        <source>Insufficient asset funds.</source>
        <translation>资产余额不足。</translation>
    </message>
    <message>
        <source>Reach the current asset change limit,please try again later.</source>
        <translation>已达到当前的资产找零次数上限，请稍后重试。</translation>
    </message>
    <message>
        <source>Issue asset need 1 admin only</source>
        <translation>发行资产只能有 1 个管理员</translation>
    </message>
    <message>
        <source>Every user of this computer can read %s, which holds secrets:%s. Close the file to them (chmod 600).</source>
        <translation>本机的所有用户都能读取 %s，其中含有机密：%s。请禁止他人读取该文件（chmod 600）。</translation>
    </message>
    <message>
        <source>Another program already listens for commands on address %s port %i. It would get the passwords that are meant for this one. End it, or choose another port with -rpcport.</source>
        <translation>另一个程序已在地址 %s 端口 %i 上监听命令，它会得到发给本程序的密码。请结束该程序，或用 -rpcport 选择其他端口。</translation>
    </message>
    <message>
        <source>%s still holds the words or the seed of the wallet. Whoever reads them can take all its coins, encrypted or not: keep them in a safe place and remove them from the file.</source>
        <translation>%s 中仍有钱包的助记词或种子。无论钱包是否加密，读到它们的人都能取走全部币：请将其妥善保管，并从该文件中删除。</translation>
    </message>
    <message>
        <source>The wallet&apos;s seed is damaged: it can make no new addresses and cannot be encrypted, but what it still has can be spent. To leave it, save its keys with dumpwallet, start with a backup of the wallet or with a new one made from your words, and bring the keys there with importwallet.</source>
        <translation>钱包的种子已损坏：它无法再生成新地址，也无法加密，但其中剩余的币仍可花费。要停用此钱包，请用 dumpwallet 保存其密钥，改用钱包的备份或用您的助记词创建的新钱包启动，再用 importwallet 把密钥导入其中。</translation>
    </message>
    <message>
        <source>Warning: The wallet&apos;s keys of these addresses are damaged, so that their coins cannot be spent: %s. Give out none of them any more, and look for the keys in a backup.</source>
        <translation>警告：钱包中以下地址的密钥已损坏，其中的币无法花费：%s。请勿再把这些地址交给他人，并在备份中寻找这些密钥。</translation>
    </message>
    <message>
        <source>Another program uses the wallet %s.</source>
        <translation>另一个程序正在使用钱包 %s。</translation>
    </message>
    <message>
        <source>Cannot open %s: %s</source>
        <translation>无法打开 %s：%s</translation>
    </message>
    <message>
        <source>The blocks are missing in %s. Make sure that the disk which holds them is connected.</source>
        <translation>%s 中没有区块。请确认存放区块的磁盘已连接。</translation>
    </message>
    <message>
        <source>The clock of this computer is wrong: it shows %s (UTC), but there is a block of %s. Set the date and time, and start again.</source>
        <translation>本机时钟有误：显示为 %s（UTC），但已有 %s 的区块。请校正日期和时间后重新启动。</translation>
    </message>
    <message>
        <source>The wallet could not be encrypted: its file cannot be written. Make sure that there is room on the disk, and start the program again.</source>
        <translation>钱包未能加密：无法写入其文件。请确保磁盘有足够空间，然后重新启动程序。</translation>
    </message>
    <message>
        <source>Some coins are still taking part in mixing. They can be spent in a few minutes.</source>
        <translation>部分币仍在参与混币，几分钟后才能花费。</translation>
    </message>
    <message>
        <source>Cannot write to data directory %s: %s.</source>
        <translation>无法写入数据目录 %s：%s。</translation>
    </message>
    <message>
        <source>Warning: The wallet&apos;s logs are damaged or belong to another file, and are now in %s. The latest changes may be missing: if your balance or transactions are incorrect you should restore from a backup.</source>
        <translation>警告：钱包的日志已损坏或属于另一个文件，现已移至 %s。最近的更改可能丢失：如果您的余额或交易不正确，请从备份恢复。</translation>
    </message>
    <message>
        <source>The system lets this program have no more threads. End other programs, or raise the limit of processes, and start again.</source>
        <translation>系统不允许本程序使用更多线程。请结束其他程序或提高进程数上限，然后重新启动。</translation>
    </message>
    <message>
        <source>Warning: The network has left this node&apos;s chain after block %d. To follow it, enter in the console: invalidateblock %s</source>
        <translation>警告：网络已在区块 %d 之后离开本节点的链。要跟随网络，请在控制台中输入：invalidateblock %s</translation>
    </message>
    <message>
        <source>Some coins came with a locked payment that is in no block yet. They can be spent once a block holds it.</source>
        <translation>有些币来自尚未进入区块的即时锁定付款。进入区块后即可使用。</translation>
    </message>
    <message>
        <source>Warning: The network has replaced the %d blocks after block %d. Payments in them may be gone, so look through your transactions.</source>
        <translation>警告：网络已替换 %d 个区块（在区块 %d 之后）。其中的付款可能已经消失，请检查您的交易。</translation>
    </message>
    <message>
        <source>The wallet has its new passphrase, but KeePass could not store it. Keep the new one yourself: the one in KeePass does not open this wallet.</source>
        <translation>钱包已使用新密码，但 KeePass 无法保存它。请自行保管新密码：KeePass 中的密码打不开此钱包。</translation>
    </message>
    <message>
        <source>Warning: The network has left this node&apos;s chain after block %d. The blocks since then were pruned, so this node has to load the chain anew: restart it with -reindex.</source>
        <translation>警告：网络已在区块 %d 之后离开本节点的链。此后的区块已被修剪，因此本节点必须重新加载链：请使用 -reindex 重新启动。</translation>
    </message>
    <message>
        <source>Keys that this wallet had made ahead were in use already, as after the return to an old backup. It may not see payments to later keys. Unlock it, fill its key pool and restart the program: it will look for them then.</source>
        <translation>此钱包预先生成的密钥中有一些已被使用，恢复旧备份后就会如此。它可能看不到付给之后的密钥的款项。请解锁钱包、补充密钥池并重启程序，程序随后会查找这些款项。</translation>
    </message>
    <message>
        <source>So many payments are waiting that one with this fee would be dropped. Choose a higher fee.</source>
        <translation>等待中的付款太多，手续费如此低的付款会被丢弃。请选择更高的手续费。</translation>
    </message>
    <message>
        <source>The free coins do not suffice. Others are frozen. They can be spent once they are unfrozen.</source>
        <translation>可用的币不足。其他的币已冻结，解冻后即可花费。</translation>
    </message>
    <message>
        <source>Copies of the wallet from before open without the passphrase, also those in %s and the .bak files in %s: delete them once the wallet opens with it.</source>
        <translation>以前的钱包副本无需密码即可打开，%s 中的副本和 %s 中的 .bak 文件也是如此：确认钱包能用密码打开后，请将它们删除。</translation>
    </message>
    <message>
        <source>There are backups of the wallet in %s. To use one, end Kova Core, move %s to another folder and copy the backup to its place.</source>
        <translation>%s 中有此钱包的备份。要使用其中一个，请退出 Kova Core，将 %s 移到其他文件夹，再把备份复制到它原来的位置。</translation>
    </message>
    <message>
        <source>Warning: %s is missing or empty, so a new wallet is made.</source>
        <translation>警告：%s 丢失或为空，因此新建了一个钱包。</translation>
    </message>
    <message>
        <source>The transaction could not be stored in the wallet and was not sent. Make sure that there is room on the disk.</source>
        <translation>交易无法保存到钱包中，因此没有发送。请确保磁盘有足够的空间。</translation>
    </message>
    <message>
        <source>Warning: The wallet file cannot be written. Make sure that there is room on the disk.</source>
        <translation>警告：无法写入钱包文件。请确保磁盘有足够的空间。</translation>
    </message>
    <message>
        <source>This wallet was restored or moved, or an older version of the program used it last. If it is your newest copy, all is well: only make a new backup soon. If there is a newer one, restore that: this one lacks the keys that were made later, and sees no payment to them.</source>
        <translation>此钱包是恢复或移动过来的，或者上次是由旧版程序使用的。如果这是您最新的副本，则一切正常：只需尽快重新备份。如有更新的副本，请恢复那一份：这一份没有此后生成的密钥，也看不到付给它们的款项。</translation>
    </message>
    <message>
        <source>%s cannot be read or written: %s</source>
        <translation>无法读取或写入 %s：%s</translation>
    </message>
    <message>
        <source>Error: Block %d on the disk is damaged or cannot be read. If the next start says so, too, restart with -reindex to repair the block files.</source>
        <translation>错误：磁盘上的区块 %d 已损坏或无法读取。如果下次启动时仍出现此提示，请使用 -reindex 重启以修复区块文件。</translation>
    </message>
    <message>
        <source>The free coins do not suffice. Others are frozen as the collateral of a masternode (%s), which ends for good when a payment spends them. They can be spent once they are unfrozen.</source>
        <translation>可用的币不足。其他的币是主节点（%s）的抵押金，已冻结；一旦被付款花费，该主节点就永久终止。解冻后即可花费。</translation>
    </message>
    <message>
        <source>%s is a wallet with keys that this one lacks. Choose another name for the backup.</source>
        <translation>%s 是一个钱包，其中有此钱包没有的密钥。请为备份另选一个名称。</translation>
    </message>
    <message>
        <source>These options do not exist and are ignored: %s. Their names are spelt in small letters, and in %s without a hyphen or a [section].</source>
        <translation>以下选项不存在，已被忽略：%s。选项名使用小写字母，在 %s 中不加连字符，也不放在 [节] 下。</translation>
    </message>
    <message>
        <source>The quotation marks around mnemonicpassphrase in %s would be part of the passphrase. Remove them there. If they do belong to it, move it to the command line: -mnemonicpassphrase=&apos;&quot;...&quot;&apos;</source>
        <translation>%s 中 mnemonicpassphrase 两侧的引号会成为密码的一部分。请在该文件中删除引号。如果引号确实属于密码，请改在命令行中给出：-mnemonicpassphrase=&apos;&quot;...&quot;&apos;</translation>
    </message>
    <message>
        <source>The seed of -hdseed is so short that others can guess it and take all coins. Use one of at least 32 digits, unless you restore a wallet that was made from this one.</source>
        <translation>-hdseed 的种子太短，他人可以猜出并取走所有币。请使用至少 32 位的种子，除非您要恢复由此种子创建的钱包。</translation>
    </message>
    <message>
        <source>%s cannot be used: leave %s out instead.</source>
        <translation>不能使用 %s：请直接去掉 %s。</translation>
    </message>
    <message>
        <source>%s=%s says neither yes nor no. Use 1 or 0.</source>
        <translation>%s=%s 既不是“是”也不是“否”。请使用 1 或 0。</translation>
    </message>
    <message>
        <source>Start it with -usehd=%d.</source>
        <translation>请使用 -usehd=%d 启动。</translation>
    </message>
    <message>
        <source>%s=%s is no whole number. Use digits only.</source>
        <translation>%s=%s 不是整数。请只使用数字。</translation>
    </message>
    <message>
        <source>Error: The wallet&apos;s database has failed: %s. The next start restores what it has stored.</source>
        <translation>错误：钱包数据库发生故障：%s。下次启动时会恢复已保存的内容。</translation>
    </message>
    <message>
        <source>Tor control port, used when onion listening is on. Whatever program listens there gets the key of the onion service, and -torpassword if it asks for it (default: %s)</source>
        <translation>Tor 控制端口，在启用 onion 监听时使用。在那里监听的任何程序都会得到 onion 服务的密钥，并可索取 -torpassword 的密码 (默认：%s)</translation>
    </message>
</context>
</TS>
