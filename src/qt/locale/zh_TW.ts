<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="zh_TW">
<context>
    <name>AddressBookPage</name>
    <message>
        <source>Sending addresses</source>
        <translation>付款位址</translation>
    </message>
    <message>
        <source>Receiving addresses</source>
        <translation>收款位址</translation>
    </message>
    <message>
        <source>Choose the address to send coins to</source>
        <translation>選擇要付款的位址</translation>
    </message>
    <message>
        <source>Choose the address to receive coins with</source>
        <translation>選擇用於收款的位址</translation>
    </message>
    <message>
        <source>Right-click to edit address or label</source>
        <translation>按右鍵可編輯位址或標籤</translation>
    </message>
    <message>
        <source>These are your Kova addresses for sending payments. Always check the amount and the receiving address before sending coins.</source>
        <translation>這些是您用於付款的 Kova 位址。付款前請務必核對金額和收款位址。</translation>
    </message>
    <message>
        <source>These are your Kova addresses for receiving payments. It is recommended to use a new receiving address for each transaction.</source>
        <translation>這些是您用於收款的 Kova 位址。建議每筆交易都使用新的收款位址。</translation>
    </message>
    <message>
        <source>&amp;New</source>
        <translation>新增(&amp;N)</translation>
    </message>
    <message>
        <source>Create a new address</source>
        <translation>建立新位址</translation>
    </message>
    <message>
        <source>&amp;Copy</source>
        <translation>複製(&amp;C)</translation>
    </message>
    <message>
        <source>Copy the currently selected address to the system clipboard</source>
        <translation>將選取的位址複製到剪貼簿</translation>
    </message>
    <message>
        <source>&amp;Delete</source>
        <translation>刪除(&amp;D)</translation>
    </message>
    <message>
        <source>Delete the currently selected address from the list</source>
        <translation>從清單中刪除選取的位址</translation>
    </message>
    <message>
        <source>&amp;Export</source>
        <translation>匯出(&amp;E)</translation>
    </message>
    <message>
        <source>Export the data in the current tab to a file</source>
        <translation>將目前分頁的資料匯出到檔案</translation>
    </message>
    <message>
        <source>C&amp;hoose</source>
        <translation>選擇(&amp;H)</translation>
    </message>
    <message>
        <source>C&amp;lose</source>
        <translation>關閉(&amp;L)</translation>
    </message>
    <message>
        <source>&amp;Copy Address</source>
        <translation>複製位址(&amp;C)</translation>
    </message>
    <message>
        <source>Copy &amp;Label</source>
        <translation>複製標籤(&amp;L)</translation>
    </message>
    <message>
        <source>&amp;Edit</source>
        <translation>編輯(&amp;E)</translation>
    </message>
    <message>
        <source>Export Address List</source>
        <translation>匯出位址清單</translation>
    </message>
    <message>
        <source>Comma separated file (*.csv)</source>
        <translation>逗號分隔檔案 (*.csv)</translation>
    </message>
    <message>
        <source>Exporting Failed</source>
        <translation>匯出失敗</translation>
    </message>
    <message>
        <source>There was an error trying to save the address list to %1. Please try again.</source>
        <translation>將位址清單儲存到 %1 時發生錯誤，請再試一次。</translation>
    </message>
    <message>
        <source>Exporting Successful</source>
        <translation>匯出成功</translation>
    </message>
    <message>
        <source>The address list was successfully saved to %1.</source>
        <translation>地址清單已儲存到 %1。</translation>
    </message>
    <message>
        <source>Delete address</source>
        <translation>刪除位址</translation>
    </message>
    <message>
        <source>Delete %1 from the address book? The history then shows the address alone.</source>
        <translation>要從位址簿中刪除 %1 嗎？此後歷史記錄中只顯示位址。</translation>
    </message>
    <message>
        <source>Delete</source>
        <translation>刪除</translation>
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
        <translation>(無標籤)</translation>
    </message>
    <message>
        <source>Label</source>
        <translation>標籤</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>位址</translation>
    </message>
    <message>
        <source>Address book</source>
        <translation>通訊錄</translation>
    </message>
    <message>
        <source>The change could not be written to the wallet file.</source>
        <translation>無法將變更寫入錢包檔案。</translation>
    </message>
    <message>
        <source>watch-only</source>
        <translation>觀察位址</translation>
    </message>
    <message>
        <source>This wallet only watches the address. Whoever has its key gets what is paid there.</source>
        <translation>此錢包只觀察該位址。付到該位址的款項歸持有其私鑰的人所有。</translation>
    </message>
</context>
<context>
    <name>ApplicationsRegistry</name>
    <message>
        <source>Maximum %1 characters ,URL start with http://</source>
        <translation>最多 %1 位元組，以 http:// 或 https:// 開頭</translation>
    </message>
    <message>
        <source>* Application Use Reference </source>
        <translation>* 應用程式使用參考：</translation>
    </message>
    <message>
        <source>Application registry</source>
        <translation>應用程式註冊</translation>
    </message>
    <message>
        <source>Company</source>
        <translation>企業</translation>
    </message>
    <message>
        <source>Personal</source>
        <translation>個人</translation>
    </message>
    <message>
        <source>Detect exist</source>
        <translation>檢查是否存在</translation>
    </message>
    <message>
        <source>Register</source>
        <translation>註冊</translation>
    </message>
    <message>
        <source>Application Name:</source>
        <translation>應用程式名稱：</translation>
    </message>
    <message>
        <source>Developer Type:</source>
        <translation>開發者類型：</translation>
    </message>
    <message>
        <source>Personal Name:</source>
        <translation>個人姓名：</translation>
    </message>
    <message>
        <source>Company Name:</source>
        <translation>企業名稱：</translation>
    </message>
    <message>
        <source>Official URL:</source>
        <translation>官方網址：</translation>
    </message>
    <message>
        <source>Application Logo URL:</source>
        <translation>應用程式圖示網址：</translation>
    </message>
    <message>
        <source>Application Cover URL:</source>
        <translation>應用程式封面網址：</translation>
    </message>
    <message>
        <source>Application Description:</source>
        <translation>應用程式描述：</translation>
    </message>
    <message>
        <source>Application name is available!</source>
        <translation>應用程式名稱可用！</translation>
    </message>
    <message>
        <source>Register application failed, please check your wallet and try again later!</source>
        <translation>註冊應用程式失敗，請檢查錢包後再試一次！</translation>
    </message>
    <message>
        <source>Application name input too long</source>
        <translation>應用程式名稱過長</translation>
    </message>
    <message>
        <source>Application name is internal reserved words, not allowed to use</source>
        <translation>應用程式名稱是系統保留字，不能使用</translation>
    </message>
    <message>
        <source>Application name existed!</source>
        <translation>應用程式名稱已存在！</translation>
    </message>
    <message>
        <source>Company name input too long</source>
        <translation>開發者名稱過長。</translation>
    </message>
    <message>
        <source>Company name is internal reserved words, not allowed to use</source>
        <translation>企業名稱是系統保留字，不能使用</translation>
    </message>
    <message>
        <source>Personal name is internal reserved words, not allowed to use</source>
        <translation>個人姓名是系統保留字，不能使用</translation>
    </message>
    <message>
        <source>Official URL input too long</source>
        <translation>官方網址過長</translation>
    </message>
    <message>
        <source>Official URL is internal reserved words, not allowed to use</source>
        <translation>官方網址是系統保留字，不能使用</translation>
    </message>
    <message>
        <source>Application logo URL input too long</source>
        <translation>應用程式圖示網址過長</translation>
    </message>
    <message>
        <source>Application logo URL is internal reserved words, not allowed to use</source>
        <translation>應用程式圖示網址是系統保留字，不能使用</translation>
    </message>
    <message>
        <source>Application cover URL input too long</source>
        <translation>應用程式封面網址過長</translation>
    </message>
    <message>
        <source>Application cover URL is internal reserved words, not allowed to use</source>
        <translation>應用程式封面網址是系統保留字，不能使用</translation>
    </message>
    <message>
        <source>Application description input too long</source>
        <translation>應用程式描述過長</translation>
    </message>
    <message>
        <source>Application ID existed!</source>
        <translation>應用程式 ID 已存在！</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled!</source>
        <translation>點對點功能不存在或已停用！</translation>
    </message>
    <message>
        <source>Insufficient kova funds,register applications need to consume %1</source>
        <translation>KOVA 餘額不足，註冊應用程式需要消耗 %1</translation>
    </message>
    <message>
        <source>Application: %1

The coins are gone for good, and everybody can read the entry for ever.</source>
        <translation>應用：%1

這些幣將永久消失，而且任何人永遠都能讀到這條紀錄。</translation>
    </message>
    <message>
        <source>A URL begins with http:// or https:// and the name of a site.</source>
        <translation>網址須以 http:// 或 https:// 開頭，後接網站名稱。</translation>
    </message>
    <message>
        <source>Register applications need to consume %1, are you sure to register?</source>
        <translation>註冊應用程式需要消耗 %1，確定要註冊嗎？</translation>
    </message>
</context>
<context>
    <name>AskPassphraseDialog</name>
    <message>
        <source>Serves to disable the trivial sendmoney when OS account compromised. Provides no real security.</source>
        <translation>用於在系統帳戶被入侵時阻止簡單的轉帳操作，不提供真正的安全保障。</translation>
    </message>
    <message>
        <source>Only for mixing via Mixwell</source>
        <translation>僅用於混維混幣</translation>
    </message>
    <message>
        <source>Enter passphrase</source>
        <translation>輸入密碼</translation>
    </message>
    <message>
        <source>New passphrase</source>
        <translation>新密碼</translation>
    </message>
    <message>
        <source>Repeat new passphrase</source>
        <translation>重複新密碼</translation>
    </message>
    <message>
        <source>Encrypt wallet</source>
        <translation>加密錢包</translation>
    </message>
    <message>
        <source>Enter the new passphrase to the wallet.&lt;br/&gt;Suggest use a passphrase of &lt;b&gt;ten or more random characters&lt;/b&gt;, or &lt;b&gt;eight or more words&lt;/b&gt;.</source>
        <translation>請輸入錢包的新密碼。&lt;br/&gt;建議使用&lt;b&gt;十個以上的隨機字元&lt;/b&gt;，或&lt;b&gt;八個以上的單字&lt;/b&gt;。</translation>
    </message>
    <message>
        <source>Unlock wallet</source>
        <translation>解鎖錢包</translation>
    </message>
    <message>
        <source>This operation needs your wallet passphrase to unlock the wallet.</source>
        <translation>此操作需要錢包密碼來解鎖錢包。</translation>
    </message>
    <message>
        <source>Change passphrase</source>
        <translation>變更密碼</translation>
    </message>
    <message>
        <source>Enter the old passphrase and new passphrase to the wallet.</source>
        <translation>請輸入錢包的舊密碼和新密碼。</translation>
    </message>
    <message>
        <source>Decrypt wallet</source>
        <translation>解密錢包</translation>
    </message>
    <message>
        <source>This operation needs your wallet passphrase to decrypt the wallet.</source>
        <translation>此操作需要錢包密碼來解密錢包。</translation>
    </message>
    <message>
        <source>Wallet unlock failed</source>
        <translation>錢包解鎖失敗</translation>
    </message>
    <message>
        <source>Wallet decryption failed</source>
        <translation>錢包解密失敗</translation>
    </message>
    <message>
        <source>Warning: If you encrypt your wallet and lose your passphrase, you will &lt;b&gt;LOSE ALL OF YOUR KOVA&lt;/b&gt;!</source>
        <translation>警告：如果加密錢包後遺失密碼，您將&lt;b&gt;失去所有的 KOVA&lt;/b&gt;！</translation>
    </message>
    <message>
        <source>Are you sure you wish to encrypt your wallet?</source>
        <translation>確定要加密錢包嗎？</translation>
    </message>
    <message>
        <source>Confirm wallet encryption</source>
        <translation>確認加密錢包</translation>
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
        <translation>錢包加密失敗</translation>
    </message>
    <message>
        <source>Wallet encryption failed due to an internal error. Your wallet was not encrypted.</source>
        <translation>內部錯誤導致錢包加密失敗。您的錢包未被加密。</translation>
    </message>
    <message>
        <source>Encrypting the wallet, this may take a few minutes to complete, please be patient.</source>
        <translation>正在加密錢包，可能需要幾分鐘，請耐心等待。</translation>
    </message>
    <message>
        <source>Kova Core will close now to finish the encryption process. Remember that encrypting your wallet cannot fully protect your kovas from being stolen by malware infecting your computer.</source>
        <translation>Kova Core 即將關閉以完成加密。請記住，加密錢包並不能完全防止電腦中的惡意軟體盜取您的 KOVA。</translation>
    </message>
    <message>
        <source>IMPORTANT: Any previous backups you have made of your wallet file should be replaced with the newly generated, encrypted wallet file.</source>
        <translation>重要：請用新產生的加密錢包檔案替換以前的所有錢包備份。</translation>
    </message>
    <message>
        <source>Wallet encrypted</source>
        <translation>錢包已加密</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
    </message>
    <message>
        <source>The supplied passphrases do not match.</source>
        <translation>兩次輸入的密碼不一致。</translation>
    </message>
    <message>
        <source>The passphrase entered for the wallet decryption was incorrect.</source>
        <translation>用於解密錢包的密碼不正確。</translation>
    </message>
    <message>
        <source>Warning: The Caps Lock key is on!</source>
        <translation>警告：大寫鎖定已開啟！</translation>
    </message>
    <message>
        <source>The new passphrase has a line break in its middle, which nobody could type.</source>
        <translation>新密碼中間有換行字元，沒有人能鍵入它。</translation>
    </message>
    <message>
        <source>Wallet passphrase was successfully changed. Backups that were made before still open with the old one.</source>
        <translation>錢包密碼已變更。此前的備份仍用舊密碼打開。</translation>
    </message>
    <message>
        <source>Old passphrase</source>
        <translation>舊密碼</translation>
    </message>
    <message>
        <source>Passphrase changed</source>
        <translation>密碼已變更</translation>
    </message>
    <message>
        <source>The old passphrase was incorrect.</source>
        <translation>舊密碼不正確。</translation>
    </message>
    <message>
        <source>Passphrase change failed</source>
        <translation>變更密碼失敗</translation>
    </message>
    <message>
        <source>With -keepass, &quot;keepass&quot; stands for the passphrase in KeePass. Choose another new passphrase: it is stored there.</source>
        <translation>使用 -keepass 時，&quot;keepass&quot; 代表 KeePass 中的密碼。請另選一個新密碼，它將儲存在那裡。</translation>
    </message>
    <message>
        <source>The accent is lost: your input method takes none in this field. Paste the passphrase, or choose one without accents.</source>
        <translation>重音符號遺失了：您的輸入法在此欄位中不接受重音符號。請貼上密碼，或選用不帶重音符號的密碼。</translation>
    </message>
</context>
<context>
    <name>AssetSelector</name>
    <message>
        <source>Please select asset</source>
        <translation>請選擇資產</translation>
    </message>
    <message>
        <source>Invalid asset name</source>
        <translation>無效的資產名稱</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
    </message>
</context>
<context>
    <name>AssetText</name>
    <message>
        <source>asset</source>
        <translation>資產</translation>
    </message>
</context>
<context>
    <name>AssetsDistribute</name>
    <message>
        <source>Assets distribute</source>
        <translation>資產發行</translation>
    </message>
    <message>
        <source>First Distribute</source>
        <translation>首次發行</translation>
    </message>
    <message>
        <source>Additional distribution</source>
        <translation>追加發行</translation>
    </message>
    <message>
        <source>For example: Gold,Maximum %1 characters</source>
        <translation>如：黃金 (6 位元組)，最多 %1 位元組</translation>
    </message>
    <message>
        <source>Detect Exist</source>
        <translation>檢查是否存在</translation>
    </message>
    <message>
        <source>Maximum %1 characters </source>
        <translation>最多 %1 位元組 (每個漢字佔 3 位元組)</translation>
    </message>
    <message>
        <source>For example: gram, the maximum %1 characters</source>
        <translation>如：克 (3 位元組)，最多 %1 位元組</translation>
    </message>
    <message>
        <source>Can not exceed the total assets</source>
        <translation>不能超過資產總量</translation>
    </message>
    <message>
        <source>Decimals %1 to %2,for example:8 represent negative 8 times 10</source>
        <translation>%1 至 %2 位小數，例如 8 表示 10 的負 8 次方</translation>
    </message>
    <message>
        <source>Destroyed</source>
        <translation>可銷毀</translation>
    </message>
    <message>
        <source>Distribute Candy</source>
        <translation>發放糖果</translation>
    </message>
    <message>
        <source>Distribute</source>
        <translation>發行</translation>
    </message>
    <message>
        <source>Distribute Type:</source>
        <translation>發行類型：</translation>
    </message>
    <message>
        <source>Asset Name:</source>
        <translation>資產名稱：</translation>
    </message>
    <message>
        <source>Assets For Short:</source>
        <translation>資產簡稱：</translation>
    </message>
    <message>
        <source>Assets Unit:</source>
        <translation>資產單位：</translation>
    </message>
    <message>
        <source>First Distribute Count:</source>
        <translation>首次發行量：</translation>
    </message>
    <message>
        <source>Decimal:</source>
        <translation>小數位數：</translation>
    </message>
    <message>
        <source>Assets Description:</source>
        <translation>資產描述：</translation>
    </message>
    <message>
        <source>Comments:</source>
        <translation>備註：</translation>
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
        <translation>資產總量：</translation>
    </message>
    <message>
        <source>Add Total Assets:</source>
        <translation>追加數量：</translation>
    </message>
    <message>
        <source>Between %1 ~ %2</source>
        <translation>介於 %1 ~ %2</translation>
    </message>
    <message>
        <source>Current can add:%1</source>
        <translation>目前可追加：%1</translation>
    </message>
    <message>
        <source>Assets name existed!</source>
        <translation>資產名稱已存在！</translation>
    </message>
    <message>
        <source>Assets name is available.</source>
        <translation>資產名稱可用。</translation>
    </message>
    <message>
        <source>Issue asset failed, please check your wallet and try again later!</source>
        <translation>發行資產失敗，請檢查錢包後再試一次！</translation>
    </message>
    <message>
        <source>Add-issue asset failed, please check your wallet and try again later!</source>
        <translation>追加發行失敗，請檢查錢包後再試一次！</translation>
    </message>
    <message>
        <source>Amount out of range</source>
        <translation>數量超出範圍</translation>
    </message>
    <message>
        <source>The input amount is not matched decimal</source>
        <translation>輸入的數量與小數位數不符</translation>
    </message>
    <message>
        <source>Total amount of decimal no more than 19</source>
        <translation>總量連同小數不能超過 19 位</translation>
    </message>
    <message>
        <source>Asset name is internal reserved words, not allowed to use</source>
        <translation>資產名稱是系統保留字，不能使用</translation>
    </message>
    <message>
        <source>Asset name input too long</source>
        <translation>資產名稱過長</translation>
    </message>
    <message>
        <source>Existent asset name</source>
        <translation>資產名稱已存在</translation>
    </message>
    <message>
        <source>Asset short name is internal reserved words, not allowed to use</source>
        <translation>資產簡稱是系統保留字，不能使用</translation>
    </message>
    <message>
        <source>Asset abbreviation input too long</source>
        <translation>資產簡稱過長</translation>
    </message>
    <message>
        <source>Existent asset short name</source>
        <translation>資產簡稱已存在</translation>
    </message>
    <message>
        <source>Asset description input too long</source>
        <translation>資產描述過長</translation>
    </message>
    <message>
        <source>Asset unit is internal reserved words, not allowed to use</source>
        <translation>資產單位是系統保留字，不能使用</translation>
    </message>
    <message>
        <source>Asset units input too long</source>
        <translation>資產單位過長</translation>
    </message>
    <message>
        <source>Invalid asset total amount</source>
        <translation>資產總量至少為 100</translation>
    </message>
    <message>
        <source>Invalid first issue amount</source>
        <translation>無效的首次發行量</translation>
    </message>
    <message>
        <source>First issue amount exceed total amount</source>
        <translation>首次發行量超過總量</translation>
    </message>
    <message>
        <source>Invalid asset decimals</source>
        <translation>無效的小數位數</translation>
    </message>
    <message>
        <source>Candy amount exceed first issue amount</source>
        <translation>糖果數量超過首次發行量</translation>
    </message>
    <message>
        <source>Remark input too long</source>
        <translation>備註過長</translation>
    </message>
    <message>
        <source>Invalid first actual amount (min: 100)</source>
        <translation>無效的首次實際發行量 (最少 100)</translation>
    </message>
    <message>
        <source>Existent asset</source>
        <translation>資產已存在</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled</source>
        <translation>點對點功能不存在或已停用</translation>
    </message>
    <message>
        <source>Insufficient kova funds,distribute the assets need to consume %1</source>
        <translation>KOVA 餘額不足，發行資產需要消耗 %1</translation>
    </message>
    <message>
        <source>Put candy max %1 times,current can put %2 times.</source>
        <translation>糖果最多可發放 %1 次，目前還可發放 %2 次。</translation>
    </message>
    <message>
        <source>The total amount of add assets cannot be 0</source>
        <translation>追加數量不能為 0</translation>
    </message>
    <message>
        <source>All the assets have been distributed, and they should not be added</source>
        <translation>該資產已全部發行，不能再追加</translation>
    </message>
    <message>
        <source>Current Available:%1,asset can not be added</source>
        <translation>目前可用：%1，無法追加該資產</translation>
    </message>
    <message>
        <source>Please select asset name</source>
        <translation>請選擇資產名稱</translation>
    </message>
    <message>
        <source>Insufficient kova funds,add distribute the assets need to consume %1</source>
        <translation>KOVA 餘額不足，追加發行需要消耗 %1</translation>
    </message>
    <message>
        <source>Please transfer at least 0.01 KOVA to address(%1).</source>
        <translation>請向位址 (%1) 轉入至少 0.01 KOVA。</translation>
    </message>
    <message>
        <source>you are going to add:%1,are you sure you wish to add distribute?</source>
        <translation>即將追加：%1，確定要追加發行嗎？</translation>
    </message>
    <message>
        <source>%1 are given away as candy.</source>
        <translation>其中 %1 將作為糖果送出。</translation>
    </message>
    <message>
        <source>Asset: %1
Total: %2
Issued now: %3

The coins are gone for good, and the asset&apos;s name, total and decimals can never be changed.</source>
        <translation>資產：%1
總量：%2
首次發行：%3

這些幣將永久消失，資產的名稱、總量和小數位數永遠不能更改。</translation>
    </message>
    <message>
        <source>Asset: %1

An addition cannot be taken back.</source>
        <translation>資產：%1

追加發行後無法撤回。</translation>
    </message>
    <message>
        <source>Whoever holds units of the asset can later destroy them for good.</source>
        <translation>持有該資產的人以後可以永久銷毀所持的單位。</translation>
    </message>
    <message>
        <source>Distribute assets need to consume %1, are you sure to distribute?</source>
        <translation>發行資產需要消耗 %1，確定要發行嗎？</translation>
    </message>
    <message numerus="yes">
        <source>The candy can be claimed for %n month(s). It cannot be taken back, not even what nobody claims.</source>
        <translation>
            <numerusform>糖果可在 %n 個月內領取。發放後無法收回，沒有人領取的部分也一樣。</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>BanTableModel</name>
    <message>
        <source>IP/Netmask</source>
        <translation>IP/子網路遮罩</translation>
    </message>
    <message>
        <source>Banned Until</source>
        <translation>封鎖至</translation>
    </message>
</context>
<context>
    <name>CandyPage</name>
    <message>
        <source>Put Candy</source>
        <translation>發放糖果</translation>
    </message>
    <message>
        <source>Get Candy</source>
        <translation>領取糖果</translation>
    </message>
    <message>
        <source>Get History</source>
        <translation>領取紀錄</translation>
    </message>
    <message>
        <source>Release time</source>
        <translation>發放時間</translation>
    </message>
    <message>
        <source>Assets name</source>
        <translation>資產名稱</translation>
    </message>
    <message>
        <source>Total candies</source>
        <translation>糖果總量</translation>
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
        <translation>第一頁</translation>
    </message>
    <message>
        <source>Previous</source>
        <translation>上一頁</translation>
    </message>
    <message>
        <source>Next</source>
        <translation>下一頁</translation>
    </message>
    <message>
        <source>Last</source>
        <translation>最後一頁</translation>
    </message>
    <message>
        <source>Skip</source>
        <translation>前往</translation>
    </message>
    <message>
        <source>Total %1</source>
        <translation>共 %1 頁</translation>
    </message>
    <message>
        <source>Get</source>
        <translation>領取</translation>
    </message>
    <message>
        <source>Getting candy, please wait.</source>
        <translation>正在領取糖果，請稍候。</translation>
    </message>
    <message>
        <source>Non-existent asset id</source>
        <translation>資產 ID 不存在</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled</source>
        <translation>點對點功能不存在或已停用</translation>
    </message>
    <message>
        <source>Invalid candy amount</source>
        <translation>無效的糖果數量</translation>
    </message>
    <message>
        <source>Get candy transaction height fail</source>
        <translation>無法取得糖果交易的高度</translation>
    </message>
    <message>
        <source>Candy expired</source>
        <translation>糖果已過期</translation>
    </message>
    <message>
        <source>get all address kova amount failed</source>
        <translation>無法取得各位址的 KOVA 數量</translation>
    </message>
    <message>
        <source>get total kova amount failed</source>
        <translation>無法取得 KOVA 總量</translation>
    </message>
    <message>
        <source>Get candy need wait about %1 minutes</source>
        <translation>還需等待約 %1 分鐘才能領取糖果</translation>
    </message>
    <message>
        <source>Get candy need wait about %1 hours</source>
        <translation>還需等待約 %1 小時才能領取糖果</translation>
    </message>
    <message>
        <source>Get candy need wait about %1 hours %2 minutes</source>
        <translation>還需等待約 %1 小時 %2 分鐘才能領取糖果</translation>
    </message>
    <message>
        <source>ok</source>
        <translation>確定</translation>
    </message>
    <message>
        <source>assets</source>
        <translation>資產：</translation>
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
        <translation>備註：</translation>
    </message>
    <message>
        <source>Send candy failed</source>
        <translation>糖果傳送失敗</translation>
    </message>
    <message>
        <source>Remark maximum 500 character.</source>
        <translation>備註最多 500 位元組 (每個漢字佔 3 位元組)。</translation>
    </message>
    <message>
        <source>Put candy failed, please check your wallet and try again later!</source>
        <translation>發放糖果失敗，請檢查錢包後再試一次！</translation>
    </message>
    <message>
        <source>Please select asset name</source>
        <translation>請選擇資產名稱</translation>
    </message>
    <message>
        <source>Invalid asset name</source>
        <translation>無效的資產名稱</translation>
    </message>
    <message>
        <source>Put candy times used up</source>
        <translation>糖果發放次數已用完</translation>
    </message>
    <message>
        <source>Invalid asset candy amount</source>
        <translation>無效的糖果數量</translation>
    </message>
    <message>
        <source>Invalid remarks</source>
        <translation>無效的備註</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled.</source>
        <translation>點對點功能不存在或已停用。</translation>
    </message>
    <message>
        <source>Insufficient kova funds</source>
        <translation>KOVA 餘額不足</translation>
    </message>
    <message>
        <source>All distribute assets have been used, can not put candy</source>
        <translation>已發行的資產已全部用完，無法發放糖果</translation>
    </message>
    <message>
        <source>You are going put candy:%1,current available assets:%2,can not put candy</source>
        <translation>即將發放糖果：%1，目前可用資產：%2，無法發放糖果</translation>
    </message>
    <message numerus="yes">
        <source>%n month(s)</source>
        <translation>
            <numerusform>%n 個月</numerusform>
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
        <translation>確定要發放此糖果嗎？

資產：%1
糖果：%2
可用數量：%3
領取期限：%4
剩餘次數（含本次）：%5 / %6

糖果發放後無法收回，沒有人領取的部分也一樣。</translation>
    </message>
</context>
<context>
    <name>ClientModel</name>
    <message>
        <source>Network Alert</source>
        <translation>網路警報</translation>
    </message>
    <message>
        <source>Total: %1 (MW compatible: %2 / Enabled: %3)</source>
        <translation>總計：%1 (支援混維：%2 / 已啟用：%3)</translation>
    </message>
</context>
<context>
    <name>CoinControlDialog</name>
    <message>
        <source>Coin Selection</source>
        <translation>選擇幣</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
    </message>
    <message>
        <source>(un)select all</source>
        <translation>全選/全不選</translation>
    </message>
    <message>
        <source>Tree mode</source>
        <translation>樹狀模式</translation>
    </message>
    <message>
        <source>List mode</source>
        <translation>清單模式</translation>
    </message>
    <message>
        <source>(%1 frozen)</source>
        <translation>(%1 個已凍結)</translation>
    </message>
    <message>
        <source>Non-anonymized input selected. &lt;b&gt;Mixwell will be disabled.&lt;/b&gt;&lt;br&gt;&lt;br&gt;If you still want to use Mixwell, please deselect all non-nonymized inputs first and then check Mixwell checkbox again.</source>
        <translation>選擇了未匿名的輸入。&lt;b&gt;混維將被停用。&lt;/b&gt;&lt;br&gt;&lt;br&gt;如果仍要使用混維，請先取消選擇所有未匿名的輸入，再重新勾選混維。</translation>
    </message>
    <message>
        <source>Copy address</source>
        <translation>複製位址</translation>
    </message>
    <message>
        <source>Copy label</source>
        <translation>複製標籤</translation>
    </message>
    <message>
        <source>Copy amount</source>
        <translation>複製金額</translation>
    </message>
    <message>
        <source>Copy transaction ID</source>
        <translation>複製交易 ID</translation>
    </message>
    <message>
        <source>Freeze unspent</source>
        <translation>凍結未花費的幣</translation>
    </message>
    <message>
        <source>Unfreeze unspent</source>
        <translation>解凍未花費的幣</translation>
    </message>
    <message>
        <source>This coin is the collateral of your masternode %1, which ends for good when a payment spends it. Unfreeze it?</source>
        <translation>這枚幣是您的主節點 %1 的抵押金，一旦被付款花費，該主節點就永久終止。要解凍嗎？</translation>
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
        <translation>凍結勾選的幣，直到程式結束</translation>
    </message>
</context>
<context>
    <name>CoinControlFigures</name>
    <message>
        <source>Quantity:</source>
        <translation>數量：</translation>
    </message>
    <message>
        <source>Copy quantity</source>
        <translation>複製數量</translation>
    </message>
    <message>
        <source>Bytes:</source>
        <translation>位元組：</translation>
    </message>
    <message>
        <source>Copy bytes</source>
        <translation>複製位元組數</translation>
    </message>
    <message>
        <source>Amount:</source>
        <translation>金額：</translation>
    </message>
    <message>
        <source>Copy amount</source>
        <translation>複製金額</translation>
    </message>
    <message>
        <source>Dust:</source>
        <translation>粉塵：</translation>
    </message>
    <message>
        <source>Copy dust</source>
        <translation>複製粉塵</translation>
    </message>
    <message>
        <source>Fee:</source>
        <translation>手續費：</translation>
    </message>
    <message>
        <source>Copy fee</source>
        <translation>複製手續費</translation>
    </message>
    <message>
        <source>After Fee:</source>
        <translation>扣費後：</translation>
    </message>
    <message>
        <source>Copy after fee</source>
        <translation>複製扣費後金額</translation>
    </message>
    <message>
        <source>Change:</source>
        <translation>找零：</translation>
    </message>
    <message>
        <source>Copy change</source>
        <translation>複製找零</translation>
    </message>
    <message>
        <source>This label turns red if any recipient receives an amount smaller than the current dust threshold.</source>
        <translation>如果有收款人收到的金額低於目前的粉塵閾值，此標籤會變紅。</translation>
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
        <translation>每個輸入可能有 +/- %1 vund 的誤差。</translation>
    </message>
</context>
<context>
    <name>CoinControlPanel</name>
    <message>
        <source>Inputs...</source>
        <translation>輸入...</translation>
    </message>
    <message>
        <source>automatically selected</source>
        <translation>自動選擇</translation>
    </message>
    <message>
        <source>Insufficient funds!</source>
        <translation>餘額不足！</translation>
    </message>
    <message>
        <source>Coin Control Features</source>
        <translation>選幣功能</translation>
    </message>
    <message>
        <source>If this is activated, but the change address is empty or invalid, change will be sent to a newly generated address.</source>
        <translation>啟用此項後，如果找零位址為空或無效，找零將傳送到新產生的位址。</translation>
    </message>
    <message>
        <source>Custom change address</source>
        <translation>自訂找零位址</translation>
    </message>
    <message>
        <source>Warning: Invalid Kova address</source>
        <translation>警告：無效的 Kova 位址</translation>
    </message>
    <message>
        <source>Warning: Unknown change address</source>
        <translation>警告：未知的找零位址</translation>
    </message>
    <message>
        <source>(no label)</source>
        <translation>(無標籤)</translation>
    </message>
</context>
<context>
    <name>CoinControlTreeWidget</name>
    <message>
        <source>(no label)</source>
        <translation>(無標籤)</translation>
    </message>
    <message>
        <source>Amount</source>
        <translation>金額</translation>
    </message>
    <message>
        <source>Received with label</source>
        <translation>收款標籤</translation>
    </message>
    <message>
        <source>Received with address</source>
        <translation>收款位址</translation>
    </message>
    <message>
        <source>MW Rounds</source>
        <translation>混維輪數</translation>
    </message>
    <message>
        <source>Date</source>
        <translation>日期</translation>
    </message>
    <message>
        <source>Confirmations</source>
        <translation>確認數</translation>
    </message>
    <message>
        <source>Confirmed</source>
        <translation>已確認</translation>
    </message>
    <message>
        <source>(change)</source>
        <translation>(找零)</translation>
    </message>
    <message>
        <source>change from %1 (%2)</source>
        <translation>來自 %1 (%2) 的找零</translation>
    </message>
    <message>
        <source>n/a</source>
        <translation>無</translation>
    </message>
</context>
<context>
    <name>EditAddressDialog</name>
    <message>
        <source>New receiving address</source>
        <translation>新增收款位址</translation>
    </message>
    <message>
        <source>New sending address</source>
        <translation>新增付款位址</translation>
    </message>
    <message>
        <source>Edit receiving address</source>
        <translation>編輯收款位址</translation>
    </message>
    <message>
        <source>Edit sending address</source>
        <translation>編輯付款位址</translation>
    </message>
    <message>
        <source>The label associated with this address list entry</source>
        <translation>此通訊錄項目的標籤</translation>
    </message>
    <message>
        <source>The address associated with this address list entry. This can only be modified for sending addresses.</source>
        <translation>此通訊錄項目的位址。只有付款位址可以修改。</translation>
    </message>
    <message>
        <source>&amp;Label</source>
        <translation>標籤(&amp;L)</translation>
    </message>
    <message>
        <source>&amp;Address</source>
        <translation>位址(&amp;A)</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
    </message>
    <message>
        <source>The entered address &quot;%1&quot; is not a valid Kova address.</source>
        <translation>輸入的位址「%1」不是有效的 Kova 位址。</translation>
    </message>
    <message>
        <source>The entered address &quot;%1&quot; is already in the address book.</source>
        <translation>輸入的位址「%1」已在通訊錄中。</translation>
    </message>
    <message>
        <source>Could not unlock wallet.</source>
        <translation>無法解鎖錢包。</translation>
    </message>
    <message>
        <source>New key generation failed.</source>
        <translation>產生新金鑰失敗。</translation>
    </message>
</context>
<context>
    <name>FeeSection</name>
    <message>
        <source>Choose...</source>
        <translation>選擇...</translation>
    </message>
    <message>
        <source>collapse fee-settings</source>
        <translation>收合手續費設定</translation>
    </message>
    <message>
        <source>Hide</source>
        <translation>隱藏</translation>
    </message>
    <message>
        <source>Transaction Fee:</source>
        <translation>交易手續費：</translation>
    </message>
    <message>
        <source>(Smart fee not initialized yet. This usually takes a few blocks...)</source>
        <translation>(智慧手續費尚未初始化，通常需要幾個區塊...)</translation>
    </message>
    <message>
        <source>Confirmation time:</source>
        <translation>確認時間：</translation>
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
        <translation>如果自訂手續費為 1000 vund 而交易只有 250 位元組，「每 KB」只支付 250 vund，&lt;br /&gt;「至少」則支付 1000 vund。交易大於 1 KB 時，兩者都按 KB 計費。</translation>
    </message>
    <message>
        <source>per kilobyte</source>
        <translation>每 KB</translation>
    </message>
    <message>
        <source>If the custom fee is set to 1000 vunds and the transaction is only 250 bytes, then &quot;per kilobyte&quot; only pays 250 vunds in fee,&lt;br /&gt;while &quot;total at least&quot; pays 1000 vunds. For transactions bigger than a kilobyte both pay by kilobyte.</source>
        <translation>如果自訂手續費為 1000 vund 而交易只有 250 位元組，「每 KB」只支付 250 vund，&lt;br /&gt;「總額至少」則支付 1000 vund。交易大於 1 KB 時，兩者都按 KB 計費。</translation>
    </message>
    <message>
        <source>total at least</source>
        <translation>總額至少</translation>
    </message>
    <message>
        <source>Recommended:</source>
        <translation>建議：</translation>
    </message>
    <message>
        <source>Custom:</source>
        <translation>自訂：</translation>
    </message>
    <message>
        <source>Paying only the minimum fee is just fine as long as there is less transaction volume than space in the blocks.&lt;br /&gt;But be aware that this can end up in a never confirming transaction once there is more demand for kova transactions than the network can process.</source>
        <translation>只要交易量小於區塊容量，只支付最低手續費就足夠了。&lt;br /&gt;但請注意，一旦交易需求超過網路的處理能力，這筆交易可能永遠無法確認。</translation>
    </message>
    <message>
        <source>(read the tooltip)</source>
        <translation>(請閱讀提示)</translation>
    </message>
    <message>
        <source>Send as zero-fee transaction if possible</source>
        <translation>盡可能作為零手續費交易傳送</translation>
    </message>
    <message>
        <source>(confirmation may take longer)</source>
        <translation>(確認可能需要更長時間)</translation>
    </message>
    <message>
        <source>Pay only the required fee of %1</source>
        <translation>只支付必需的手續費 %1</translation>
    </message>
    <message numerus="yes">
        <source>Estimated to begin confirmation within %n block(s).</source>
        <translation>
            <numerusform>預計在 %n 個區塊內開始確認。</numerusform>
        </translation>
    </message>
    <message>
        <source>Enter the fee that you want to pay.</source>
        <translation>請輸入您要支付的手續費。</translation>
    </message>
</context>
<context>
    <name>FreespaceChecker</name>
    <message>
        <source>A new data directory will be created.</source>
        <translation>將建立新的資料目錄。</translation>
    </message>
    <message>
        <source>Path already exists, and is not a directory.</source>
        <translation>路徑已存在，但不是目錄。</translation>
    </message>
    <message>
        <source>Directory already exists. Add %1 if you intend to create a new directory here.</source>
        <translation>目錄已存在。如果要在此建立新目錄，請加上 %1。</translation>
    </message>
    <message>
        <source>name</source>
        <translation>名稱</translation>
    </message>
    <message>
        <source>Cannot create data directory here.</source>
        <translation>無法在此建立資料目錄。</translation>
    </message>
    <message>
        <source>Nothing can be written to this directory: %1</source>
        <translation>無法寫入此目錄：%1</translation>
    </message>
</context>
<context>
    <name>GetCandyWorker</name>
    <message>
        <source>Failed to get the number of candy already received</source>
        <translation>無法取得已被領取的糖果數量</translation>
    </message>
    <message>
        <source>The candy has been picked up</source>
        <translation>糖果已被領完</translation>
    </message>
    <message>
        <source>You have gotten this candy</source>
        <translation>您已領取過該糖果</translation>
    </message>
    <message>
        <source>Invalid candy</source>
        <translation>無效的糖果</translation>
    </message>
    <message>
        <source>Get candy failed, please check your wallet and try again later!</source>
        <translation>領取糖果失敗，請檢查錢包後再試一次！</translation>
    </message>
</context>
<context>
    <name>HelpMessageDialog</name>
    <message>
        <source>About Kova Core</source>
        <translation>關於 Kova Core</translation>
    </message>
    <message>
        <source>Command-line options</source>
        <translation>命令列選項</translation>
    </message>
    <message>
        <source>Mixwell information</source>
        <translation>混維說明</translation>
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
        <translation>命令列選項</translation>
    </message>
    <message>
        <source>UI Options:</source>
        <translation>介面選項：</translation>
    </message>
    <message>
        <source>Choose data directory on startup (default: %u)</source>
        <translation>啟動時選擇資料目錄 (預設：%u)</translation>
    </message>
    <message>
        <source>Set language, for example &quot;de_DE&quot; (default: system locale)</source>
        <translation>設定語言，例如 &quot;de_DE&quot; (預設：系統語系)</translation>
    </message>
    <message>
        <source>Start minimized</source>
        <translation>啟動時最小化</translation>
    </message>
    <message>
        <source>Set SSL root certificates for payment request (default: -system-)</source>
        <translation>設定付款請求所用的 SSL 根憑證 (預設：-system-)</translation>
    </message>
    <message>
        <source>Show splash screen on startup (default: %u)</source>
        <translation>啟動時顯示啟動畫面 (預設：%u)</translation>
    </message>
    <message>
        <source>Reset all settings changed in the GUI</source>
        <translation>重設在介面中變更過的所有設定</translation>
    </message>
    <message>
        <source>&lt;h3&gt;Mixwell Basics&lt;/h3&gt;&lt;p&gt;Mixwell gives you financial privacy by obscuring where your funds came from. The funds in your wallet consist of separate inputs, which you can think of as discrete coins. Mixwell mixes your inputs with those of two other people, without your coins ever leaving your wallet.&lt;/p&gt;&lt;hr&gt;&lt;b&gt;The process works like this:&lt;/b&gt;&lt;ol&gt;&lt;li&gt;Your inputs are first broken down into the standard denominations 0.01, 0.1, 1 and 10 KOVA.&lt;/li&gt;&lt;li&gt;Your wallet asks masternodes to mix a denomination. It sends them nothing that identifies you.&lt;/li&gt;&lt;li&gt;When two other people ask for the same denomination, a session begins. The masternode has all three wallets pay the transformed inputs back to themselves, each to a change address of its own.&lt;/li&gt;&lt;li&gt;This is repeated for each denomination. Each pass is called a &quot;round&quot;, and every round makes the origin of your funds exponentially harder to find.&lt;/li&gt;&lt;li&gt;Mixing runs in the background, so your funds are already mixed when you want to pay.&lt;/li&gt;&lt;/ol&gt;&lt;hr&gt;&lt;p&gt;&lt;b&gt;IMPORTANT:&lt;/b&gt; Your wallet holds 1000 change addresses. Each mixing event uses up to 9 of them, so they last for about 100 events. When 900 are used, your wallet must create more, and it can do so only with automatic backups enabled. Users without automatic backups therefore have mixing disabled as well.&lt;/p&gt;&lt;hr&gt;</source>
        <translation>&lt;h3&gt;混維基礎&lt;/h3&gt;&lt;p&gt;混維透過隱藏資金的來源來保護您的財務隱私。錢包中的資金由許多獨立的輸入組成，可以把它們看作一枚枚硬幣。混維把您的輸入與另外兩個人的輸入混合，而您的幣始終不會離開錢包。&lt;/p&gt;&lt;hr&gt;&lt;b&gt;過程如下：&lt;/b&gt;&lt;ol&gt;&lt;li&gt;首先把您的輸入拆分成 0.01、0.1、1 和 10 KOVA 的標準面額。&lt;/li&gt;&lt;li&gt;錢包請求主節點混合某種面額，不會發送任何能識別您身分的資訊。&lt;/li&gt;&lt;li&gt;當另外兩個人也請求同一面額時，工作階段開始。主節點讓三個錢包把混合後的輸入付還給自己，各自使用自己的找零位址。&lt;/li&gt;&lt;li&gt;每種面額都重複此過程。每一次稱為一「輪」，每多一輪，追查資金來源的難度都會成倍增加。&lt;/li&gt;&lt;li&gt;混幣在背景進行，因此當您要付款時，資金已經混合完畢。&lt;/li&gt;&lt;/ol&gt;&lt;hr&gt;&lt;p&gt;&lt;b&gt;重要：&lt;/b&gt;錢包中有 1000 個找零位址。每次混幣最多使用其中 9 個，因此大約夠用 100 次。用掉 900 個之後，錢包必須產生更多位址，而這只有在啟用自動備份時才能進行。因此，未啟用自動備份的使用者也無法混幣。&lt;/p&gt;&lt;hr&gt;</translation>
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
        <translation>錯誤：無法建立指定的資料目錄「%1」。</translation>
    </message>
    <message>
        <source>Welcome</source>
        <translation>歡迎</translation>
    </message>
    <message>
        <source>Use the default data directory</source>
        <translation>使用預設的資料目錄</translation>
    </message>
    <message>
        <source>Use a custom data directory:</source>
        <translation>使用自訂的資料目錄：</translation>
    </message>
    <message>
        <source>Welcome to Kova Core.</source>
        <translation>歡迎使用 Kova Core。</translation>
    </message>
    <message>
        <source>As this is the first time the program is launched, you can choose where Kova Core will store its data.</source>
        <translation>這是程式第一次啟動，您可以選擇 Kova Core 存放資料的位置。</translation>
    </message>
    <message>
        <source>Kova Core will download and store a copy of the Kova block chain. At least %1GB of data will be stored in this directory, and it will grow over time. The wallet will also be stored in this directory.</source>
        <translation>Kova Core 將下載並儲存一份 Kova 區塊鏈。此目錄至少會存放 %1GB 的資料，並隨時間增長。錢包也儲存在此目錄中。</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>錯誤</translation>
    </message>
    <message>
        <source>%1 GB of free space available</source>
        <translation>可用空間 %1 GB</translation>
    </message>
    <message>
        <source>(of %1 GB needed)</source>
        <translation>(需要 %1 GB)</translation>
    </message>
    <message>
        <source>The files of the data directory &quot;%1&quot; are missing. Your wallet is there. If the directory is on another disk, connect that disk and try again. Another directory begins with a new, empty wallet.</source>
        <translation>資料目錄「%1」中的檔案缺失。您的錢包就在那裡。如果該目錄位於另一個磁碟上，請連接該磁碟後重試。選擇其他目錄將從一個新的空錢包開始。</translation>
    </message>
    <message>
        <source>Try again</source>
        <translation>重試</translation>
    </message>
    <message>
        <source>Choose another directory</source>
        <translation>選擇其他目錄</translation>
    </message>
    <message>
        <source>Quit</source>
        <translation>結束</translation>
    </message>
    <message>
        <source>The data directory &quot;%1&quot;, which was missing before, is there again. Do you want to use the wallet in it? The one in &quot;%2&quot; stays where it is.</source>
        <translation>之前找不到的資料目錄「%1」現在又可用了。您要使用其中的錢包嗎？「%2」中的錢包會保留在原處。</translation>
    </message>
    <message>
        <source>Use it again</source>
        <translation>重新使用</translation>
    </message>
    <message>
        <source>Keep the present directory</source>
        <translation>保留目前的目錄</translation>
    </message>
</context>
<context>
    <name>MainActions</name>
    <message>
        <source>E&amp;xit</source>
        <translation>結束(&amp;X)</translation>
    </message>
    <message>
        <source>Quit application</source>
        <translation>結束程式</translation>
    </message>
    <message>
        <source>&amp;About Kova Core</source>
        <translation>關於 Kova Core(&amp;A)</translation>
    </message>
    <message>
        <source>Show information about Kova Core</source>
        <translation>顯示 Kova Core 的相關資訊</translation>
    </message>
    <message>
        <source>About &amp;Qt</source>
        <translation>關於 Qt(&amp;Q)</translation>
    </message>
    <message>
        <source>Show information about Qt</source>
        <translation>顯示 Qt 的相關資訊</translation>
    </message>
    <message>
        <source>&amp;Options...</source>
        <translation>選項(&amp;O)...</translation>
    </message>
    <message>
        <source>Modify configuration options for Kova Core</source>
        <translation>修改 Kova Core 的設定選項</translation>
    </message>
    <message>
        <source>&amp;Show / Hide</source>
        <translation>顯示 / 隱藏(&amp;S)</translation>
    </message>
    <message>
        <source>Show or hide the main Window</source>
        <translation>顯示或隱藏主視窗</translation>
    </message>
    <message>
        <source>&amp;Command-line options</source>
        <translation>命令列選項(&amp;C)</translation>
    </message>
    <message>
        <source>Show the Kova Core help message to get a list with possible Kova Core command-line options</source>
        <translation>顯示 Kova Core 的說明，列出可用的命令列選項</translation>
    </message>
    <message>
        <source>&amp;Mixwell information</source>
        <translation>混維說明(&amp;M)</translation>
    </message>
    <message>
        <source>Show the Mixwell basic information</source>
        <translation>顯示混維的基本說明</translation>
    </message>
    <message>
        <source>&amp;Encrypt Wallet...</source>
        <translation>加密錢包(&amp;E)...</translation>
    </message>
    <message>
        <source>Encrypt the private keys that belong to your wallet</source>
        <translation>加密錢包中的私鑰</translation>
    </message>
    <message>
        <source>&amp;Backup Wallet...</source>
        <translation>備份錢包(&amp;B)...</translation>
    </message>
    <message>
        <source>Backup wallet to another location</source>
        <translation>將錢包備份到其他位置</translation>
    </message>
    <message>
        <source>&amp;Change Passphrase...</source>
        <translation>變更密碼(&amp;C)...</translation>
    </message>
    <message>
        <source>Change the passphrase used for wallet encryption</source>
        <translation>修改用於加密錢包的密碼</translation>
    </message>
    <message>
        <source>&amp;Unlock Wallet...</source>
        <translation>解鎖錢包(&amp;U)...</translation>
    </message>
    <message>
        <source>Unlock wallet</source>
        <translation>解鎖錢包</translation>
    </message>
    <message>
        <source>&amp;Lock Wallet</source>
        <translation>鎖定錢包(&amp;L)</translation>
    </message>
    <message>
        <source>Sign &amp;message...</source>
        <translation>簽署訊息(&amp;M)...</translation>
    </message>
    <message>
        <source>Sign messages with your Kova addresses to prove you own them</source>
        <translation>用您的 Kova 位址簽署訊息，以證明您擁有該位址</translation>
    </message>
    <message>
        <source>&amp;Verify message...</source>
        <translation>驗證訊息(&amp;V)...</translation>
    </message>
    <message>
        <source>Verify messages to ensure they were signed with specified Kova addresses</source>
        <translation>驗證訊息，確認它由指定的 Kova 位址簽署</translation>
    </message>
    <message>
        <source>&amp;Sending addresses...</source>
        <translation>付款位址(&amp;S)...</translation>
    </message>
    <message>
        <source>Show the list of used sending addresses and labels</source>
        <translation>顯示用過的付款位址和標籤</translation>
    </message>
    <message>
        <source>&amp;Receiving addresses...</source>
        <translation>收款位址(&amp;R)...</translation>
    </message>
    <message>
        <source>Show the list of used receiving addresses and labels</source>
        <translation>顯示用過的收款位址和標籤</translation>
    </message>
    <message>
        <source>Open &amp;URI...</source>
        <translation>開啟 URI(&amp;U)...</translation>
    </message>
    <message>
        <source>Open a kova: URI or payment request</source>
        <translation>開啟 kova: 連結或付款請求</translation>
    </message>
    <message>
        <source>&amp;Information</source>
        <translation>資訊(&amp;I)</translation>
    </message>
    <message>
        <source>Show diagnostic information</source>
        <translation>顯示診斷資訊</translation>
    </message>
    <message>
        <source>&amp;Debug console</source>
        <translation>除錯主控台(&amp;D)</translation>
    </message>
    <message>
        <source>Open debugging console</source>
        <translation>開啟除錯主控台</translation>
    </message>
    <message>
        <source>&amp;Network Monitor</source>
        <translation>網路監視器(&amp;N)</translation>
    </message>
    <message>
        <source>Show network monitor</source>
        <translation>顯示網路監視器</translation>
    </message>
    <message>
        <source>&amp;Peers list</source>
        <translation>節點清單(&amp;P)</translation>
    </message>
    <message>
        <source>Show peers info</source>
        <translation>顯示節點資訊</translation>
    </message>
    <message>
        <source>Wallet &amp;Repair</source>
        <translation>錢包修復(&amp;R)</translation>
    </message>
    <message>
        <source>Show wallet repair options</source>
        <translation>顯示錢包修復選項</translation>
    </message>
    <message>
        <source>Open Wallet &amp;Configuration File</source>
        <translation>開啟錢包設定檔(&amp;C)</translation>
    </message>
    <message>
        <source>Open configuration file</source>
        <translation>開啟設定檔</translation>
    </message>
    <message>
        <source>Open &amp;Masternode Configuration File</source>
        <translation>開啟主節點設定檔(&amp;M)</translation>
    </message>
    <message>
        <source>Open Masternode configuration file</source>
        <translation>開啟主節點設定檔</translation>
    </message>
    <message>
        <source>Show Automatic &amp;Backups</source>
        <translation>顯示自動備份(&amp;B)</translation>
    </message>
    <message>
        <source>Show automatically created wallet backups</source>
        <translation>顯示自動建立的錢包備份</translation>
    </message>
</context>
<context>
    <name>MainStatusBar</name>
    <message>
        <source>Back up your wallet regularly</source>
        <translation>請定期備份錢包</translation>
    </message>
    <message numerus="yes">
        <source>%n active connection(s) to Kova network</source>
        <translation>
            <numerusform>與 Kova 網路有 %n 個作用中的連線</numerusform>
        </translation>
    </message>
    <message>
        <source>Network activity disabled</source>
        <translation>網路活動已停用</translation>
    </message>
    <message numerus="yes">
        <source>Processed %n block(s) of transaction history.</source>
        <translation>
            <numerusform>已處理 %n 個區塊的交易紀錄。</numerusform>
        </translation>
    </message>
    <message>
        <source>%1 behind</source>
        <translation>落後 %1</translation>
    </message>
    <message>
        <source>Catching up...</source>
        <translation>正在趕上進度...</translation>
    </message>
    <message>
        <source>Last received block was generated %1 ago.</source>
        <translation>最後收到的區塊產生於 %1前。</translation>
    </message>
    <message>
        <source>Transactions after this will not yet be visible.</source>
        <translation>在此之後的交易暫時不可見。</translation>
    </message>
    <message>
        <source>Connecting to peers...</source>
        <translation>正在連線到節點...</translation>
    </message>
    <message>
        <source>Reindexing blocks on disk...</source>
        <translation>正在重建磁碟上的區塊索引...</translation>
    </message>
    <message>
        <source>Indexing blocks on disk...</source>
        <translation>正在為磁碟上的區塊建立索引...</translation>
    </message>
    <message>
        <source>Processing blocks on disk...</source>
        <translation>正在處理磁碟上的區塊...</translation>
    </message>
    <message>
        <source>Synchronizing with network...</source>
        <translation>正在與網路同步...</translation>
    </message>
    <message>
        <source>Syncing Headers (%1%)...</source>
        <translation>正在同步區塊標頭 (%1%)...</translation>
    </message>
    <message>
        <source>Synchronizing additional data: %p%</source>
        <translation>正在同步附加資料：%p%</translation>
    </message>
    <message>
        <source>Up to date</source>
        <translation>已是最新</translation>
    </message>
    <message>
        <source>HD key generation is &lt;b&gt;enabled&lt;/b&gt;</source>
        <translation>HD 金鑰產生&lt;b&gt;已啟用&lt;/b&gt;</translation>
    </message>
    <message>
        <source>HD key generation is &lt;b&gt;disabled&lt;/b&gt;</source>
        <translation>HD 金鑰產生&lt;b&gt;已停用&lt;/b&gt;</translation>
    </message>
    <message>
        <source>Wallet is &lt;b&gt;encrypted&lt;/b&gt; and currently &lt;b&gt;locked&lt;/b&gt;</source>
        <translation>錢包&lt;b&gt;已加密&lt;/b&gt;，目前&lt;b&gt;已鎖定&lt;/b&gt;</translation>
    </message>
    <message>
        <source>Wallet is &lt;b&gt;encrypted&lt;/b&gt; and currently &lt;b&gt;unlocked&lt;/b&gt; for mixing only</source>
        <translation>錢包&lt;b&gt;已加密&lt;/b&gt;，目前僅為混幣&lt;b&gt;解鎖&lt;/b&gt;</translation>
    </message>
    <message>
        <source>Wallet is &lt;b&gt;encrypted&lt;/b&gt; and currently &lt;b&gt;unlocked&lt;/b&gt;</source>
        <translation>錢包&lt;b&gt;已加密&lt;/b&gt;，目前&lt;b&gt;已解鎖&lt;/b&gt;</translation>
    </message>
    <message>
        <source>There is no connection.</source>
        <translation>沒有連線。</translation>
    </message>
</context>
<context>
    <name>MasternodeList</name>
    <message>
        <source>Address</source>
        <translation>位址</translation>
    </message>
    <message>
        <source>Protocol</source>
        <translation>協定</translation>
    </message>
    <message>
        <source>Status</source>
        <translation>狀態</translation>
    </message>
    <message>
        <source>Active</source>
        <translation>活躍時長</translation>
    </message>
    <message>
        <source>Last Seen</source>
        <translation>最後上線</translation>
    </message>
    <message>
        <source>Payee</source>
        <translation>收款人</translation>
    </message>
    <message>
        <source>My Masternodes</source>
        <translation>我的主節點</translation>
    </message>
    <message>
        <source>All Masternodes</source>
        <translation>所有主節點</translation>
    </message>
    <message>
        <source>Alias</source>
        <translation>別名</translation>
    </message>
    <message>
        <source>Start alias</source>
        <translation>啟動此別名</translation>
    </message>
    <message>
        <source>Note: Status of your masternodes in local wallet can potentially be slightly incorrect.&lt;br /&gt;Always wait for wallet to sync additional data and then double check from another node&lt;br /&gt;if your masternode should be running but you still do not see &quot;ENABLED&quot; in &quot;Status&quot; field.</source>
        <translation>注意：本地錢包中顯示的主節點狀態可能略有偏差。&lt;br /&gt;如果主節點應當在執行，而「狀態」欄仍未顯示「ENABLED」，&lt;br /&gt;請等待錢包同步完附加資料，再從其他節點核對。</translation>
    </message>
    <message>
        <source>S&amp;tart alias</source>
        <translation>啟動此別名(&amp;T)</translation>
    </message>
    <message>
        <source>Start &amp;all</source>
        <translation>全部啟動(&amp;A)</translation>
    </message>
    <message>
        <source>Start &amp;MISSING</source>
        <translation>啟動遺漏的節點(&amp;M)</translation>
    </message>
    <message>
        <source>&amp;Update status</source>
        <translation>更新狀態(&amp;U)</translation>
    </message>
    <message>
        <source>Status will be updated automatically in (sec):</source>
        <translation>狀態將自動更新，剩餘秒數：</translation>
    </message>
    <message>
        <source>Filter masternode list</source>
        <translation>篩選主節點清單</translation>
    </message>
    <message>
        <source>Filter List:</source>
        <translation>篩選清單：</translation>
    </message>
    <message>
        <source>Node Count:</source>
        <translation>節點數量：</translation>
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
        <translation>確認啟動主節點</translation>
    </message>
    <message>
        <source>Are you sure you want to start masternode %1?</source>
        <translation>確定要啟動主節點 %1 嗎？</translation>
    </message>
    <message>
        <source>Successfully started masternode.</source>
        <translation>主節點啟動成功。</translation>
    </message>
    <message>
        <source>Failed to start masternode.</source>
        <translation>主節點啟動失敗。</translation>
    </message>
    <message>
        <source>Error:</source>
        <translation>錯誤：</translation>
    </message>
    <message>
        <source>Confirm all masternodes start</source>
        <translation>確認啟動所有主節點</translation>
    </message>
    <message>
        <source>Are you sure you want to start ALL masternodes?</source>
        <translation>確定要啟動所有主節點嗎？</translation>
    </message>
    <message>
        <source>Command is not available right now</source>
        <translation>目前無法使用此命令</translation>
    </message>
    <message>
        <source>You can&apos;t use this command until masternode list is synced</source>
        <translation>主節點清單同步完成後才能使用此命令</translation>
    </message>
    <message>
        <source>Confirm missing masternodes start</source>
        <translation>確認啟動遺漏的主節點</translation>
    </message>
    <message>
        <source>Are you sure you want to start MISSING masternodes?</source>
        <translation>確定要啟動遺漏 (MISSING) 的主節點嗎？</translation>
    </message>
    <message>
        <source>masternodes</source>
        <translation>主節點</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
    </message>
    <message>
        <source>Successfully started %1 masternodes, failed to start %2, total %3</source>
        <translation>成功啟動 %1 個主節點，失敗 %2 個，共 %3 個</translation>
    </message>
    <message>
        <source>A masternode that runs already is announced anew. It then gets no payment for about %1.</source>
        <translation>已經在執行的主節點會被重新公布，此後大約 %1 內得不到付款。</translation>
    </message>
</context>
<context>
    <name>MerchantLink</name>
    <message>
        <source>It took too long.</source>
        <translation>耗時過長。</translation>
    </message>
</context>
<context>
    <name>MixingBackup</name>
    <message>
        <source>WARNING! Something went wrong on automatic backup</source>
        <translation>警告！自動備份出現問題</translation>
    </message>
    <message>
        <source>ERROR! Failed to create automatic backup</source>
        <translation>錯誤！無法建立自動備份</translation>
    </message>
    <message>
        <source>Mixing is disabled, please close your wallet and fix the issue!</source>
        <translation>混幣已停用，請關閉錢包並解決此問題！</translation>
    </message>
    <message>
        <source>see debug.log for details.</source>
        <translation>詳情請見 debug.log。</translation>
    </message>
    <message>
        <source>Mixwell</source>
        <translation>混維</translation>
    </message>
    <message>
        <source>Last automatic backup: %1</source>
        <translation>上次自動備份：%1</translation>
    </message>
    <message>
        <source>Mixing has used most keys of the last automatic backup, so a new one was made.</source>
        <translation>混幣已用掉上次自動備份中的大部分金鑰，因此已建立新的備份。</translation>
    </message>
    <message>
        <source>Copies that you keep elsewhere lack the new keys: replace them.</source>
        <translation>您儲存在別處的副本沒有新金鑰：請替換它們。</translation>
    </message>
</context>
<context>
    <name>MixingPanel</name>
    <message>
        <source>Automatic backups are disabled, no mixing available!</source>
        <translation>自動備份已停用，無法混幣！</translation>
    </message>
    <message>
        <source>Disabled</source>
        <translation>已停用</translation>
    </message>
    <message>
        <source>Mixwell</source>
        <translation>混維</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
    </message>
    <message>
        <source>WARNING! Failed to replenish keypool, please unlock your wallet to do so.</source>
        <translation>警告！無法補充金鑰池，請解鎖錢包以便補充。</translation>
    </message>
    <message>
        <source>Stop Mixing</source>
        <translation>停止混幣</translation>
    </message>
    <message>
        <source>Start Mixing</source>
        <translation>開始混幣</translation>
    </message>
    <message>
        <source>keys left: %1</source>
        <translation>剩餘金鑰：%1</translation>
    </message>
    <message>
        <source>Enabled</source>
        <translation>已啟用</translation>
    </message>
    <message>
        <source>Last Mixwell message:</source>
        <translation>最近的混維訊息：</translation>
    </message>
    <message>
        <source>N/A</source>
        <translation>無</translation>
    </message>
    <message>
        <source>If you don&apos;t want to see internal Mixwell fees/transactions select &quot;Most Common&quot; as Type on the &quot;Transactions&quot; tab.</source>
        <translation>如果不想看到混維內部的手續費和交易，請在「交易紀錄」頁把類型設為「最常用」。</translation>
    </message>
    <message>
        <source>Mixwell requires at least %1 to use.</source>
        <translation>使用混維至少需要 %1。</translation>
    </message>
    <message>
        <source>Wallet is locked and user declined to unlock. Disabling Mixwell.</source>
        <translation>錢包已鎖定且使用者拒絕解鎖，混維將被停用。</translation>
    </message>
    <message>
        <source>Mixwell was successfully reset.</source>
        <translation>混維已重設。</translation>
    </message>
    <message>
        <source>out of sync</source>
        <translation>未同步</translation>
    </message>
    <message>
        <source>The displayed information may be out of date. Your wallet automatically synchronizes with the Kova network after a connection is established, but this process has not completed yet.</source>
        <translation>顯示的資訊可能已過時。建立連線後錢包會自動與 Kova 網路同步，但同步尚未完成。</translation>
    </message>
    <message>
        <source>Start/Stop Mixing</source>
        <translation>開始/停止混幣</translation>
    </message>
    <message>
        <source>Mixing</source>
        <translation>混幣</translation>
    </message>
    <message>
        <source>Submitted Denom:</source>
        <translation>已提交的面額：</translation>
    </message>
    <message>
        <source>n/a</source>
        <translation>無</translation>
    </message>
    <message>
        <source>The denominations you submitted to the Masternode.&lt;br&gt;To mix, other users must submit the exact same denominations.</source>
        <translation>您提交給主節點的面額。&lt;br&gt;其他使用者必須提交完全相同的面額才能混幣。</translation>
    </message>
    <message>
        <source>Status:</source>
        <translation>狀態：</translation>
    </message>
    <message>
        <source>Mixwell Balance:</source>
        <translation>混維餘額：</translation>
    </message>
    <message>
        <source>Amount and Rounds:</source>
        <translation>金額和輪數：</translation>
    </message>
    <message>
        <source>Try Mix</source>
        <translation>嘗試混幣</translation>
    </message>
    <message>
        <source>Try to manually submit a Mixwell request.</source>
        <translation>嘗試手動提交混維請求。</translation>
    </message>
    <message>
        <source>Reset</source>
        <translation>重設</translation>
    </message>
    <message>
        <source>Reset the current status of Mixwell (can interrupt Mixwell if it&apos;s in the process of Mixing, which can cost you money!)</source>
        <translation>重設混維的目前狀態 (可能中斷正在進行的混幣，並因此產生費用！)</translation>
    </message>
</context>
<context>
    <name>MixingProgress</name>
    <message numerus="yes">
        <source>%n Rounds</source>
        <translation>
            <numerusform>%n 輪</numerusform>
        </translation>
    </message>
    <message>
        <source>Found enough compatible inputs to anonymize %1</source>
        <translation>已找到足夠的相容輸入，可匿名 %1</translation>
    </message>
    <message>
        <source>Not enough compatible inputs to anonymize &lt;span style=&apos;color:red;&apos;&gt;%1&lt;/span&gt;,&lt;br&gt;will anonymize &lt;span style=&apos;color:red;&apos;&gt;%2&lt;/span&gt; instead</source>
        <translation>沒有足夠的相容輸入來匿名 &lt;span style=&apos;color:red;&apos;&gt;%1&lt;/span&gt;，&lt;br&gt;將改為匿名 &lt;span style=&apos;color:red;&apos;&gt;%2&lt;/span&gt;</translation>
    </message>
    <message>
        <source>Overall progress</source>
        <translation>總體進度</translation>
    </message>
    <message>
        <source>Denominated</source>
        <translation>已拆分面額</translation>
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
            <numerusform>已拆分面額的輸入平均完成 %n 輪中的 %5 輪</numerusform>
        </translation>
    </message>
    <message>
        <source>No inputs detected</source>
        <translation>未偵測到輸入</translation>
    </message>
</context>
<context>
    <name>ModalOverlay</name>
    <message>
        <source>Hide</source>
        <translation>隱藏</translation>
    </message>
    <message>
        <source>Recent transactions may not yet be visible, and therefore your wallet&apos;s balance might be incorrect. This information will be correct once your wallet has finished synchronizing with the Kova network, as detailed below.</source>
        <translation>最近的交易可能還不可見，因此錢包餘額可能不正確。錢包與 Kova 網路同步完成後，這些資訊才是正確的，詳情如下。</translation>
    </message>
    <message>
        <source>Attempting to spend Kova that are affected by not-yet-displayed transactions will not be accepted by the network.</source>
        <translation>如果嘗試花費受尚未顯示的交易影響的 Kova，網路將不予接受。</translation>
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
        <translation>正在計算...</translation>
    </message>
    <message>
        <source>Number of blocks left</source>
        <translation>剩餘區塊數</translation>
    </message>
    <message>
        <source>Last block time</source>
        <translation>最新區塊時間</translation>
    </message>
    <message>
        <source>Progress</source>
        <translation>進度</translation>
    </message>
    <message>
        <source>Progress increase per hour</source>
        <translation>每小時進度</translation>
    </message>
    <message>
        <source>Estimated time left until synced</source>
        <translation>預計剩餘同步時間</translation>
    </message>
    <message>
        <source>Unknown. Syncing Headers (%1)...</source>
        <translation>未知。正在同步區塊標頭 (%1)...</translation>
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
        <translation>開啟 URI</translation>
    </message>
    <message>
        <source>Select payment request file</source>
        <translation>選擇付款請求檔案</translation>
    </message>
    <message>
        <source>URI:</source>
        <translation>URI：</translation>
    </message>
    <message>
        <source>Open payment request from URI or file</source>
        <translation>從 URI 或檔案開啟付款請求</translation>
    </message>
    <message>
        <source>Select payment request file to open</source>
        <translation>選擇要開啟的付款請求檔案</translation>
    </message>
</context>
<context>
    <name>OptionsDialog</name>
    <message>
        <source>default</source>
        <translation>預設</translation>
    </message>
    <message>
        <source>none</source>
        <translation>無</translation>
    </message>
    <message>
        <source>The start on system login could not be changed.</source>
        <translation>無法變更登入時自動啟動的設定。</translation>
    </message>
    <message>
        <source>Client restart required to activate changes.</source>
        <translation>需要重新啟動用戶端才能使變更生效。</translation>
    </message>
    <message>
        <source>Client will be shut down. Do you want to proceed?</source>
        <translation>用戶端即將關閉，要繼續嗎？</translation>
    </message>
    <message>
        <source>Confirm options reset</source>
        <translation>確認重設選項</translation>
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
        <translation>提供的代理伺服器位址無效。</translation>
    </message>
    <message>
        <source>This change would require a client restart.</source>
        <translation>此變更需要重新啟動用戶端。</translation>
    </message>
    <message>
        <source>Options</source>
        <translation>選項</translation>
    </message>
    <message>
        <source>&amp;Main</source>
        <translation>一般(&amp;M)</translation>
    </message>
    <message>
        <source>W&amp;allet</source>
        <translation>錢包(&amp;A)</translation>
    </message>
    <message>
        <source>&amp;Network</source>
        <translation>網路(&amp;N)</translation>
    </message>
    <message>
        <source>&amp;Display</source>
        <translation>顯示(&amp;D)</translation>
    </message>
    <message>
        <source>&amp;Start Kova Core on system login</source>
        <translation>登入系統時啟動 Kova Core(&amp;S)</translation>
    </message>
    <message>
        <source>Automatically start Kova Core after logging in to the system.</source>
        <translation>登入系統後自動啟動 Kova Core。</translation>
    </message>
    <message>
        <source>(0 = auto, &lt;0 = leave that many cores free)</source>
        <translation>(0 = 自動，&lt;0 = 保留這麼多閒置核心)</translation>
    </message>
    <message>
        <source>Size of &amp;database cache</source>
        <translation>資料庫快取大小(&amp;D)</translation>
    </message>
    <message>
        <source>MB</source>
        <translation>MB</translation>
    </message>
    <message>
        <source>Number of script &amp;verification threads</source>
        <translation>指令碼驗證執行緒數(&amp;V)</translation>
    </message>
    <message>
        <source>Enable coin &amp;control features</source>
        <translation>啟用選幣功能(&amp;C)</translation>
    </message>
    <message>
        <source>Whether to show coin control features or not.</source>
        <translation>是否顯示選幣功能。</translation>
    </message>
    <message>
        <source>Show Masternodes Tab</source>
        <translation>顯示主節點頁</translation>
    </message>
    <message>
        <source>Show additional tab listing all your masternodes in first sub-tab&lt;br/&gt;and all masternodes on the network in second sub-tab.</source>
        <translation>顯示額外的頁面：第一個分頁列出您的所有主節點，&lt;br/&gt;第二個列出網路上的所有主節點。</translation>
    </message>
    <message>
        <source>Enable advanced Mixwell interface</source>
        <translation>啟用混維進階介面</translation>
    </message>
    <message>
        <source>Show additional information and buttons for Mixwell on overview screen.</source>
        <translation>在總覽頁顯示混維的更多資訊和按鈕。</translation>
    </message>
    <message>
        <source>Warn if Mixwell is running out of keys</source>
        <translation>混維的金鑰即將用完時發出警告</translation>
    </message>
    <message>
        <source>Enable Mixwell &amp;multi-session</source>
        <translation>啟用混維多工作階段(&amp;M)</translation>
    </message>
    <message>
        <source>Whether to use experimental Mixwell mode with multiple mixing sessions per block.&lt;br/&gt;Note: You must use this feature carefully.&lt;br/&gt;Make sure you always have recent wallet (auto)backup in a safe place!</source>
        <translation>是否使用實驗性的混維模式，在每個區塊內進行多次混幣工作階段。&lt;br/&gt;注意：請謹慎使用此功能。&lt;br/&gt;請始終確保在安全的地方存有最新的錢包 (自動) 備份！</translation>
    </message>
    <message>
        <source>&amp;Spend unconfirmed change</source>
        <translation>花費未確認的找零(&amp;S)</translation>
    </message>
    <message>
        <source>If you disable the spending of unconfirmed change, the change from a transaction&lt;br/&gt;cannot be used until that transaction has at least one confirmation.&lt;br/&gt;This also affects how your balance is computed.</source>
        <translation>如果禁止花費未確認的找零，交易的找零&lt;br/&gt;要等該交易至少有一個確認後才能使用。&lt;br/&gt;這也會影響餘額的計算。</translation>
    </message>
    <message>
        <source>Expert</source>
        <translation>專家</translation>
    </message>
    <message>
        <source>Mixwell rounds to use</source>
        <translation>混維輪數</translation>
    </message>
    <message>
        <source>This setting determines the amount of individual masternodes that an input will be anonymized through.&lt;br/&gt;More rounds of anonymization gives a higher degree of privacy, but also costs more in fees.</source>
        <translation>此設定決定一個輸入要經過多少個不同的主節點進行匿名。&lt;br/&gt;輪數越多，隱私程度越高，但手續費也越多。</translation>
    </message>
    <message>
        <source>Amount of Kova to keep anonymized</source>
        <translation>保持匿名的 Kova 數量</translation>
    </message>
    <message>
        <source>This amount acts as a threshold to turn off Mixwell once it&apos;s reached.</source>
        <translation>達到此數量後，混維將停止。</translation>
    </message>
    <message>
        <source>Map port using &amp;UPnP</source>
        <translation>使用 UPnP 對應連接埠(&amp;U)</translation>
    </message>
    <message>
        <source>Automatically open the Kova Core client port on the router. This only works when your router supports UPnP and it is enabled.</source>
        <translation>自動在路由器上開啟 Kova Core 用戶端的連接埠。僅當路由器支援並啟用了 UPnP 時有效。</translation>
    </message>
    <message>
        <source>Allow incoming connections</source>
        <translation>允許傳入連線</translation>
    </message>
    <message>
        <source>Accept connections from outside</source>
        <translation>接受來自外部的連線</translation>
    </message>
    <message>
        <source>&amp;Connect through SOCKS5 proxy (default proxy):</source>
        <translation>透過 SOCKS5 代理伺服器連線 (預設代理伺服器)(&amp;C)：</translation>
    </message>
    <message>
        <source>Connect to the Kova network through a SOCKS5 proxy.</source>
        <translation>透過 SOCKS5 代理伺服器連線到 Kova 網路。</translation>
    </message>
    <message>
        <source>Use separate SOCKS5 proxy to reach peers via Tor hidden services:</source>
        <translation>使用單獨的 SOCKS5 代理伺服器連線到 Tor 隱藏服務上的節點：</translation>
    </message>
    <message>
        <source>Connect to the Kova network through a separate SOCKS5 proxy for Tor hidden services.</source>
        <translation>透過單獨的 SOCKS5 代理伺服器經 Tor 隱藏服務連線到 Kova 網路。</translation>
    </message>
    <message>
        <source>IP address of the proxy (e.g. IPv4: 127.0.0.1 / IPv6: ::1)</source>
        <translation>代理伺服器的 IP 位址 (例如 IPv4：127.0.0.1 / IPv6：::1)</translation>
    </message>
    <message>
        <source>Port of the proxy (e.g. 9050)</source>
        <translation>代理伺服器的連接埠 (例如 9050)</translation>
    </message>
    <message>
        <source>Proxy &amp;IP:</source>
        <translation>代理伺服器 IP(&amp;I)：</translation>
    </message>
    <message>
        <source>&amp;Port:</source>
        <translation>連接埠(&amp;P)：</translation>
    </message>
    <message>
        <source>Used for reaching peers via:</source>
        <translation>用於連線到以下網路的節點：</translation>
    </message>
    <message>
        <source>Shows, if the supplied default SOCKS5 proxy is used to reach peers via this network type.</source>
        <translation>顯示預設的 SOCKS5 代理伺服器是否用於連線到此類網路的節點。</translation>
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
        <translation>可在此設定介面語言。此設定在重新啟動 Kova Core 後生效。</translation>
    </message>
    <message>
        <source>Language missing or translation incomplete? Help with the translations at %1</source>
        <translation>缺少語言或翻譯不完整？歡迎到 %1 參與翻譯</translation>
    </message>
    <message>
        <source>Choose the default subdivision unit to show in the interface and when sending coins.</source>
        <translation>選擇在介面中和付款時使用的預設單位。</translation>
    </message>
    <message>
        <source>Third party URLs (e.g. a block explorer) that appear in the transactions tab as context menu items.&lt;br/&gt;%s in the URL is replaced by transaction hash. Multiple URLs are separated by vertical bar |.</source>
        <translation>顯示在交易紀錄右鍵選單中的第三方網址 (例如區塊瀏覽器)。&lt;br/&gt;網址中的 %s 會被替換為交易雜湊。多個網址用直線 | 分隔。</translation>
    </message>
    <message>
        <source>User Interface &amp;language:</source>
        <translation>介面語言(&amp;L)：</translation>
    </message>
    <message>
        <source>User Interface Theme:</source>
        <translation>介面主題：</translation>
    </message>
    <message>
        <source>&amp;Unit to show amounts in:</source>
        <translation>金額的顯示單位(&amp;U)：</translation>
    </message>
    <message>
        <source>Decimal digits</source>
        <translation>小數位數</translation>
    </message>
    <message>
        <source>Third party transaction URLs</source>
        <translation>第三方交易網址</translation>
    </message>
    <message>
        <source>Active command-line options that override above options:</source>
        <translation>覆蓋以上選項的命令列選項：</translation>
    </message>
    <message>
        <source>&amp;Reset Options</source>
        <translation>重設選項(&amp;R)</translation>
    </message>
    <message>
        <source>Reset all client options to default.</source>
        <translation>將用戶端的所有選項恢復為預設值。</translation>
    </message>
    <message>
        <source>&amp;OK</source>
        <translation>確定(&amp;O)</translation>
    </message>
    <message>
        <source>&amp;Cancel</source>
        <translation>取消(&amp;C)</translation>
    </message>
    <message>
        <source>All settings of this dialog get their first values again, and so do the chosen fee, the filters and the places of the windows. The wallet stays where it is.</source>
        <translation>此對話方塊中的所有設置都會恢復為初始值，所選的手續費、篩選條件和視窗位置也一樣。錢包保留在原處。</translation>
    </message>
    <message>
        <source>The next start no longer uses the proxy %1, so others can see your address.</source>
        <translation>下次啟動時不再使用代理 %1，其他人將能看到您的位址。</translation>
    </message>
    <message>
        <source>Show a notice when Mixwell has used most keys of the last automatic backup and a new one was made.</source>
        <translation>混維用掉上次自動備份中的大部分金鑰並建立新備份時顯示通知。</translation>
    </message>
    <message>
        <source>The proxy port must be a number from 1 to 65535.</source>
        <translation>代理伺服器連接埠必須是 1 到 65535 之間的數字。</translation>
    </message>
</context>
<context>
    <name>OverViewEntry</name>
    <message>
        <source>total:</source>
        <translation>總計：</translation>
    </message>
    <message>
        <source>Available:</source>
        <translation>可用：</translation>
    </message>
    <message>
        <source>Pending:</source>
        <translation>待確認：</translation>
    </message>
    <message>
        <source>Locked:</source>
        <translation>已鎖定：</translation>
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
        <translation>觀察位址可用：</translation>
    </message>
    <message>
        <source>Pending:</source>
        <translation>待確認：</translation>
    </message>
    <message>
        <source>Watch Only Pending:</source>
        <translation>觀察位址待確認：</translation>
    </message>
    <message>
        <source>Immature:</source>
        <translation>未成熟：</translation>
    </message>
    <message>
        <source>Watch Only Immature:</source>
        <translation>觀察位址未成熟：</translation>
    </message>
    <message>
        <source>Locked:</source>
        <translation>已鎖定：</translation>
    </message>
    <message>
        <source>Watch Only Locked:</source>
        <translation>觀察位址已鎖定：</translation>
    </message>
    <message>
        <source>Total:</source>
        <translation>總計：</translation>
    </message>
    <message>
        <source>Watch Only Total:</source>
        <translation>觀察位址總計：</translation>
    </message>
    <message>
        <source>Other assets</source>
        <translation>其他資產</translation>
    </message>
</context>
<context>
    <name>PayloadFields</name>
    <message>
        <source>Maximum %1 characters</source>
        <translation>最多 %1 位元組 (每個漢字佔 3 位元組)</translation>
    </message>
    <message>
        <source>The minimum %1 month, the maximum %2 months</source>
        <translation>最少 %1 個月，最多 %2 個月</translation>
    </message>
    <message>
        <source>Assets Total 1‰ </source>
        <translation>資產總量的 1‰</translation>
    </message>
    <message>
        <source>Assets Total 10%</source>
        <translation>資產總量的 10%</translation>
    </message>
</context>
<context>
    <name>PayloadForm</name>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
    </message>
    <message>
        <source>Wallet unavailable</source>
        <translation>錢包不可用</translation>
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
        <translation>此區塊鏈的高度還不夠，暫時不能發行資產或註冊應用。沒有銷毀任何 KOVA。</translation>
    </message>
    <message>
        <source>Invalid asset name</source>
        <translation>無效的資產名稱</translation>
    </message>
    <message>
        <source>Non-existent asset id</source>
        <translation>資產 ID 不存在</translation>
    </message>
    <message>
        <source>You are not the admin</source>
        <translation>您不是管理員</translation>
    </message>
    <message>
        <source>Invalid candy expired (min: %1, max: %2)</source>
        <translation>無效的糖果有效期 (最少 %1，最多 %2)</translation>
    </message>
    <message>
        <source>Insufficient kova funds, this transaction requires a transaction fee of at least %1!</source>
        <translation>KOVA 餘額不足，此交易至少需要 %1 的手續費！</translation>
    </message>
    <message>
        <source>Nothing was sent, because the wallet does not know the newest blocks of the network yet. Try again as soon as the wallet is up to date, which needs a connection to the network.</source>
        <translation>未傳送任何內容，因為錢包尚未取得網路的最新區塊。請在錢包同步到最新後重試，這需要連線到網路。</translation>
    </message>
    <message>
        <source>The transaction leaves %1. The page Transactions shows when it has been sent.</source>
        <translation>交易將%1發出。「交易紀錄」頁面會顯示它是否已傳送。</translation>
    </message>
</context>
<context>
    <name>PaymentServer</name>
    <message>
        <source>Payment request error</source>
        <translation>付款請求錯誤</translation>
    </message>
    <message>
        <source>Cannot start kova: click-to-pay handler</source>
        <translation>無法啟動 kova: 點選付款處理程式</translation>
    </message>
    <message>
        <source>URI handling</source>
        <translation>URI 處理</translation>
    </message>
    <message>
        <source>URI cannot be parsed! This can be caused by an invalid Kova address or malformed URI parameters.</source>
        <translation>無法解析 URI！可能是 Kova 位址無效或 URI 參數格式錯誤。</translation>
    </message>
    <message>
        <source>Invalid payment address %1</source>
        <translation>無效的付款位址 %1</translation>
    </message>
    <message>
        <source>Payment request fetch URL is invalid: %1</source>
        <translation>取得付款請求的網址無效：%1</translation>
    </message>
    <message>
        <source>Payment request file handling</source>
        <translation>付款請求檔案處理</translation>
    </message>
    <message>
        <source>Payment request file cannot be read! This can be caused by an invalid payment request file.</source>
        <translation>無法讀取付款請求檔案！該檔案可能無效。</translation>
    </message>
    <message>
        <source>Error communicating with %1: %2</source>
        <translation>與 %1 通訊時發生錯誤：%2</translation>
    </message>
    <message>
        <source>Payment request cannot be parsed!</source>
        <translation>無法解析付款請求！</translation>
    </message>
    <message>
        <source>Not an http or https URL</source>
        <translation>不是 http 或 https 網址</translation>
    </message>
    <message>
        <source>Refund from %1</source>
        <translation>來自 %1 的退款</translation>
    </message>
    <message>
        <source>Bad response from server %1</source>
        <translation>伺服器 %1 的回應有誤</translation>
    </message>
    <message>
        <source>Payment acknowledged</source>
        <translation>付款已獲確認</translation>
    </message>
    <message>
        <source>Payment request rejected</source>
        <translation>付款請求被拒絕</translation>
    </message>
    <message>
        <source>Payment request %1 is too large (%2 bytes, allowed %3 bytes).</source>
        <translation>付款請求 %1 過大 (%2 位元組，允許 %3 位元組)。</translation>
    </message>
    <message>
        <source>Network request error</source>
        <translation>網路請求錯誤</translation>
    </message>
    <message>
        <source>Payment request is not initialized.</source>
        <translation>付款請求未初始化。</translation>
    </message>
    <message>
        <source>Payment request network doesn&apos;t match client network.</source>
        <translation>付款請求的網路與用戶端的網路不一致。</translation>
    </message>
    <message>
        <source>Payment request expired.</source>
        <translation>付款請求已過期。</translation>
    </message>
    <message>
        <source>Unverified payment requests to custom payment scripts are unsupported.</source>
        <translation>不支援向自訂指令碼付款的未驗證付款請求。</translation>
    </message>
    <message>
        <source>Invalid payment request.</source>
        <translation>無效的付款請求。</translation>
    </message>
    <message>
        <source>Requested payment amount of %1 is too small (considered dust).</source>
        <translation>請求的付款金額 %1 過小 (視為粉塵)。</translation>
    </message>
    <message>
        <source>The network options leave no way to it.</source>
        <translation>網路選項沒有留下可到達它的途徑。</translation>
    </message>
    <message>
        <source>The payment was sent. The merchant answers:</source>
        <translation>付款已送出。商家答覆：</translation>
    </message>
    <message>
        <source>The payment is made, so do not pay again. But the merchant may not have heard of it yet:</source>
        <translation>付款已完成，請勿再次付款。但商家可能尚未得知：</translation>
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
        <translation>節點 ID</translation>
    </message>
    <message>
        <source>Node/Service</source>
        <translation>節點/服務</translation>
    </message>
    <message>
        <source>User Agent</source>
        <translation>使用者代理</translation>
    </message>
    <message>
        <source>Ping</source>
        <translation>延遲</translation>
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
        <translation>錯誤：%1</translation>
    </message>
    <message>
        <source>Error reading masternode configuration file: %1</source>
        <translation>讀取主節點設定檔時發生錯誤：%1</translation>
    </message>
    <message>
        <source>%1 already exists.
Do you want to replace it?</source>
        <translation>%1 已存在。
要替換它嗎？</translation>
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
        <translation>%1 小時</translation>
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
        <translation>無</translation>
    </message>
    <message>
        <source>N/A</source>
        <translation>無</translation>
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
            <numerusform>%n 分鐘</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n hour(s)</source>
        <translation>
            <numerusform>%n 小時</numerusform>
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
            <numerusform>%n 週</numerusform>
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
        <translation>金額</translation>
    </message>
    <message>
        <source>Enter a Kova address (e.g. %1)</source>
        <translation>請輸入 Kova 位址 (例如 %1)</translation>
    </message>
    <message>
        <source>Choose previously used address</source>
        <translation>選擇以前用過的位址</translation>
    </message>
    <message>
        <source>Alt+A</source>
        <translation>Alt+A</translation>
    </message>
    <message>
        <source>Paste address from clipboard</source>
        <translation>從剪貼簿貼上位址</translation>
    </message>
    <message>
        <source>Alt+P</source>
        <translation>Alt+P</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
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
        <translation>桌面找不到可以開啟 %1 的程式。</translation>
    </message>
    <message>
        <source>%1 does not exist.</source>
        <translation>%1 不存在。</translation>
    </message>
    <message>
        <source>This is no Kova address. Compare it with the original, or copy the whole address again.</source>
        <translation>這不是 Kova 地址。請與原地址核對，或重新複製完整的地址。</translation>
    </message>
    <message>
        <source>after a start without the options -walletbroadcast=0 and -blocksonly</source>
        <translation>在不帶選項 -walletbroadcast=0 和 -blocksonly 重新啟動後</translation>
    </message>
    <message>
        <source>once a peer takes it</source>
        <translation>在有節點接收後</translation>
    </message>
</context>
<context>
    <name>QRImageWidget</name>
    <message>
        <source>&amp;Save Image...</source>
        <translation>儲存圖片(&amp;S)...</translation>
    </message>
    <message>
        <source>&amp;Copy Image</source>
        <translation>複製圖片(&amp;C)</translation>
    </message>
    <message>
        <source>Resulting URI too long, try to reduce the text for label / message.</source>
        <translation>產生的 URI 過長，請縮短標籤或訊息。</translation>
    </message>
    <message>
        <source>Error encoding URI into QR Code.</source>
        <translation>將 URI 編碼為 QR 碼時發生錯誤。</translation>
    </message>
    <message>
        <source>Save QR Code</source>
        <translation>儲存 QR 碼</translation>
    </message>
    <message>
        <source>PNG Image (*.png)</source>
        <translation>PNG 圖片 (*.png)</translation>
    </message>
    <message>
        <source>The image could not be saved to %1.</source>
        <translation>無法將圖片儲存到 %1。</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
    </message>
    <message>
        <source>The image was saved to %1.</source>
        <translation>圖片已儲存到 %1。</translation>
    </message>
</context>
<context>
    <name>QuenaryApplication</name>
    <message>
        <source>Kova Core has shut down but could not be started again.</source>
        <translation>Kova Core 已關閉，但無法重新啟動。</translation>
    </message>
</context>
<context>
    <name>QuenaryGUI</name>
    <message>
        <source>No wallet has been loaded.</source>
        <translation>沒有載入錢包。</translation>
    </message>
    <message>
        <source>A fatal error occurred. Kova Core can no longer continue safely and will quit.</source>
        <translation>發生致命錯誤。Kova Core 無法繼續安全執行，即將結束。</translation>
    </message>
    <message>
        <source>Kova Core</source>
        <translation>Kova Core</translation>
    </message>
    <message>
        <source>Wallet</source>
        <translation>錢包</translation>
    </message>
    <message>
        <source>Node</source>
        <translation>節點</translation>
    </message>
    <message>
        <source>Tabs toolbar</source>
        <translation>頁面工具列</translation>
    </message>
    <message>
        <source>Kova Core client</source>
        <translation>Kova Core 用戶端</translation>
    </message>
    <message>
        <source>Information</source>
        <translation>資訊</translation>
    </message>
    <message>
        <source>Warning</source>
        <translation>警告</translation>
    </message>
    <message>
        <source>Error</source>
        <translation>錯誤</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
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
        <translation>資產名稱：%1
</translation>
    </message>
    <message>
        <source>Amount: %1
</source>
        <translation>金額：%1
</translation>
    </message>
    <message>
        <source>Type: %1
</source>
        <translation>類型：%1
</translation>
    </message>
    <message>
        <source>Label: %1
</source>
        <translation>標籤：%1
</translation>
    </message>
    <message>
        <source>Address: %1
</source>
        <translation>位址：%1
</translation>
    </message>
    <message>
        <source>Incoming transaction</source>
        <translation>收到交易</translation>
    </message>
    <message>
        <source>The wallet is disabled, so the payment link cannot be used.</source>
        <translation>錢包已停用，無法使用此付款連結。</translation>
    </message>
    <message>
        <source>Outgoing transaction</source>
        <translation>轉出交易</translation>
    </message>
</context>
<context>
    <name>RPCConsole</name>
    <message>
        <source>Decrease font size</source>
        <translation>縮小字型</translation>
    </message>
    <message>
        <source>Increase font size</source>
        <translation>放大字型</translation>
    </message>
    <message>
        <source>Clear console</source>
        <translation>清除主控台</translation>
    </message>
    <message>
        <source>Welcome to the Kova Core RPC console.</source>
        <translation>歡迎使用 Kova Core RPC 主控台。</translation>
    </message>
    <message>
        <source>Use up and down arrows to navigate history, and &lt;b&gt;Ctrl-L&lt;/b&gt; to clear screen.</source>
        <translation>用上下方向鍵瀏覽歷史命令，按 &lt;b&gt;Ctrl-L&lt;/b&gt; 清除畫面。</translation>
    </message>
    <message>
        <source>Type &lt;b&gt;help&lt;/b&gt; for an overview of available commands.</source>
        <translation>輸入 &lt;b&gt;help&lt;/b&gt; 檢視可用的命令。</translation>
    </message>
    <message>
        <source>N/A</source>
        <translation>無</translation>
    </message>
    <message>
        <source>General</source>
        <translation>一般</translation>
    </message>
    <message>
        <source>Client name</source>
        <translation>用戶端名稱</translation>
    </message>
    <message>
        <source>Client version</source>
        <translation>用戶端版本</translation>
    </message>
    <message>
        <source>User Agent</source>
        <translation>使用者代理</translation>
    </message>
    <message>
        <source>Using BerkeleyDB version</source>
        <translation>BerkeleyDB 版本</translation>
    </message>
    <message>
        <source>Datadir</source>
        <translation>資料目錄</translation>
    </message>
    <message>
        <source>Startup time</source>
        <translation>啟動時間</translation>
    </message>
    <message>
        <source>Network</source>
        <translation>網路</translation>
    </message>
    <message>
        <source>Name</source>
        <translation>名稱</translation>
    </message>
    <message>
        <source>Number of connections</source>
        <translation>連線數</translation>
    </message>
    <message>
        <source>Number of Masternodes</source>
        <translation>主節點數量</translation>
    </message>
    <message>
        <source>Block chain</source>
        <translation>區塊鏈</translation>
    </message>
    <message>
        <source>Current number of blocks</source>
        <translation>目前區塊數</translation>
    </message>
    <message>
        <source>Last block time</source>
        <translation>最新區塊時間</translation>
    </message>
    <message>
        <source>Memory Pool</source>
        <translation>記憶池</translation>
    </message>
    <message>
        <source>Current number of transactions</source>
        <translation>目前交易數</translation>
    </message>
    <message>
        <source>Memory usage</source>
        <translation>記憶體佔用</translation>
    </message>
    <message>
        <source>&amp;Open</source>
        <translation>開啟(&amp;O)</translation>
    </message>
    <message>
        <source>Open the Kova Core debug log file from the current data directory. This can take a few seconds for large log files.</source>
        <translation>開啟目前資料目錄中的 Kova Core 除錯記錄檔。記錄檔較大時可能需要幾秒鐘。</translation>
    </message>
    <message>
        <source>Debug log file</source>
        <translation>除錯記錄檔</translation>
    </message>
    <message>
        <source>In:</source>
        <translation>傳入：</translation>
    </message>
    <message>
        <source>Out:</source>
        <translation>傳出：</translation>
    </message>
    <message>
        <source>Network activity disabled</source>
        <translation>網路活動已停用</translation>
    </message>
    <message>
        <source>never</source>
        <translation>從未</translation>
    </message>
    <message>
        <source>Unknown</source>
        <translation>未知</translation>
    </message>
    <message>
        <source>Whitelisted</source>
        <translation>白名單</translation>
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
        <translation>傳入</translation>
    </message>
    <message>
        <source>Outbound</source>
        <translation>傳出</translation>
    </message>
    <message>
        <source>Version</source>
        <translation>版本</translation>
    </message>
    <message>
        <source>Services</source>
        <translation>服務</translation>
    </message>
    <message>
        <source>Starting Block</source>
        <translation>起始區塊</translation>
    </message>
    <message>
        <source>Synced Headers</source>
        <translation>已同步區塊標頭</translation>
    </message>
    <message>
        <source>Synced Blocks</source>
        <translation>已同步區塊</translation>
    </message>
    <message>
        <source>Ban Score</source>
        <translation>違規分數</translation>
    </message>
    <message>
        <source>Connection Time</source>
        <translation>連線時長</translation>
    </message>
    <message>
        <source>Last Send</source>
        <translation>最後傳送</translation>
    </message>
    <message>
        <source>Last Receive</source>
        <translation>最後接收</translation>
    </message>
    <message>
        <source>Sent</source>
        <translation>已傳送</translation>
    </message>
    <message>
        <source>Received</source>
        <translation>已接收</translation>
    </message>
    <message>
        <source>Ping Time</source>
        <translation>延遲</translation>
    </message>
    <message>
        <source>Ping Wait</source>
        <translation>Ping 等待</translation>
    </message>
    <message>
        <source>Min Ping</source>
        <translation>最小延遲</translation>
    </message>
    <message>
        <source>Time Offset</source>
        <translation>時間偏差</translation>
    </message>
    <message>
        <source>The duration of a currently outstanding ping.</source>
        <translation>目前尚未得到回應的 ping 已等待的時間。</translation>
    </message>
    <message>
        <source>(node id: %1)</source>
        <translation>(節點 ID：%1)</translation>
    </message>
    <message>
        <source>via %1</source>
        <translation>經由 %1</translation>
    </message>
    <message>
        <source>Select a peer to view detailed information.</source>
        <translation>選擇一個節點以檢視詳細資訊。</translation>
    </message>
    <message>
        <source>Banned peers</source>
        <translation>已封鎖的節點</translation>
    </message>
    <message>
        <source>&amp;Disconnect</source>
        <translation>中斷連線(&amp;D)</translation>
    </message>
    <message>
        <source>1 &amp;hour</source>
        <translation>1 小時(&amp;H)</translation>
    </message>
    <message>
        <source>1 &amp;day</source>
        <translation>1 天(&amp;D)</translation>
    </message>
    <message>
        <source>1 &amp;week</source>
        <translation>1 週(&amp;W)</translation>
    </message>
    <message>
        <source>1 &amp;year</source>
        <translation>1 年(&amp;Y)</translation>
    </message>
    <message>
        <source>Ban for</source>
        <translation>封鎖</translation>
    </message>
    <message>
        <source>&amp;Unban</source>
        <translation>解除封鎖(&amp;U)</translation>
    </message>
    <message>
        <source>Salvage wallet</source>
        <translation>搶救錢包</translation>
    </message>
    <message>
        <source>-salvagewallet: Attempt to recover private keys from a corrupt wallet.dat.</source>
        <translation>-salvagewallet：嘗試從損毀的 wallet.dat 中恢復私鑰。</translation>
    </message>
    <message>
        <source>Rescan blockchain files</source>
        <translation>重新掃描區塊鏈</translation>
    </message>
    <message>
        <source>-rescan: Rescan the block chain for missing wallet transactions.</source>
        <translation>-rescan：重新掃描區塊鏈，尋找遺漏的錢包交易。</translation>
    </message>
    <message>
        <source>Recover transactions 1</source>
        <translation>恢復交易 1</translation>
    </message>
    <message>
        <source>-zapwallettxes=1: Recover transactions from blockchain (keep meta-data, e.g. account owner).</source>
        <translation>-zapwallettxes=1：從區塊鏈恢復交易 (保留帳戶擁有者等中繼資料)。</translation>
    </message>
    <message>
        <source>Recover transactions 2</source>
        <translation>恢復交易 2</translation>
    </message>
    <message>
        <source>-zapwallettxes=2: Recover transactions from blockchain (drop meta-data).</source>
        <translation>-zapwallettxes=2：從區塊鏈恢復交易 (丟棄中繼資料)。</translation>
    </message>
    <message>
        <source>Upgrade wallet format</source>
        <translation>升級錢包格式</translation>
    </message>
    <message>
        <source>-upgradewallet: Upgrade wallet to latest format on startup. (Note: this is NOT an update of the wallet itself!)</source>
        <translation>-upgradewallet：啟動時將錢包升級到最新格式。(注意：這不是更新錢包程式本身！)</translation>
    </message>
    <message>
        <source>Rebuild index</source>
        <translation>重建索引</translation>
    </message>
    <message>
        <source>-reindex: Rebuild block chain index from current blk000??.dat files.</source>
        <translation>-reindex：根據現有的 blk000??.dat 檔案重建區塊鏈索引。</translation>
    </message>
    <message>
        <source>Wallet repair options.</source>
        <translation>錢包修復選項。</translation>
    </message>
    <message>
        <source>The buttons below will restart the wallet with command-line options to repair the wallet, fix issues with corrupt blockhain files or missing/obsolete transactions.</source>
        <translation>下面的按鈕會帶上命令列選項重新啟動錢包，以修復錢包、損毀的區塊鏈檔案，或遺漏、過時的交易。</translation>
    </message>
    <message>
        <source>Tools window</source>
        <translation>工具視窗</translation>
    </message>
    <message>
        <source>&amp;Information</source>
        <translation>資訊(&amp;I)</translation>
    </message>
    <message>
        <source>&amp;Console</source>
        <translation>主控台(&amp;C)</translation>
    </message>
    <message>
        <source>&amp;Network Traffic</source>
        <translation>網路流量(&amp;N)</translation>
    </message>
    <message>
        <source>&amp;Peers</source>
        <translation>節點(&amp;P)</translation>
    </message>
    <message>
        <source>&amp;Wallet Repair</source>
        <translation>錢包修復(&amp;W)</translation>
    </message>
    <message>
        <source>&amp;Clear</source>
        <translation>清除(&amp;C)</translation>
    </message>
    <message>
        <source>Totals</source>
        <translation>總計</translation>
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
        <translation>將重新讀取整個區塊鏈，可能需要幾個小時。在此之前您無法付款。不會遺失任何內容。</translation>
    </message>
    <message>
        <source>All transactions are deleted from the wallet and read again from the block chain, which can take hours. Those that no block holds yet are lost to the wallet, although others may still confirm them.</source>
        <translation>將從錢包中刪除所有交易，再從區塊鏈重新讀取，可能需要幾個小時。尚未寫入區塊的交易會從錢包中遺失，但其他人仍可能確認它們。</translation>
    </message>
    <message>
        <source>The comments of all payments and the requests of merchants are lost for good. All transactions are deleted from the wallet and read again from the block chain, which can take hours. Those that no block holds yet are lost to the wallet, although others may still confirm them.</source>
        <translation>所有付款的備註和商家的付款請求將永久遺失。將從錢包中刪除所有交易，再從區塊鏈重新讀取，可能需要幾個小時。尚未寫入區塊的交易會從錢包中遺失，但其他人仍可能確認它們。</translation>
    </message>
    <message>
        <source>Older versions of the program can then no longer open the wallet, and there is no way back but an older backup.</source>
        <translation>此後舊版本的程式無法再打開此錢包，除了使用舊備份之外沒有辦法恢復。</translation>
    </message>
    <message>
        <source>All blocks are checked again, which can take many hours. Until then the balances are wrong and you cannot pay. Nothing is lost.</source>
        <translation>將重新檢查所有區塊，可能需要很多個小時。在此之前餘額不正確，您也無法付款。不會遺失任何內容。</translation>
    </message>
    <message>
        <source>The program restarts for this repair.</source>
        <translation>程式將重新啟動以進行此修復。</translation>
    </message>
    <message>
        <source>Do you want to proceed?</source>
        <translation>要繼續嗎？</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>Needs no button: the program does this by itself when it starts with a damaged wallet.</source>
        <translation>無需按鈕：程式啟動時若發現錢包已損壞，會自動進行此操作。</translation>
    </message>
</context>
<context>
    <name>ReceiveCoinsDialog</name>
    <message>
        <source>An optional label to associate with the new receiving address.</source>
        <translation>新收款位址的標籤 (選填)。</translation>
    </message>
    <message>
        <source>Maximum 30 characters</source>
        <translation>最多 30 位元組 (每個漢字佔 3 位元組)</translation>
    </message>
    <message>
        <source>An optional amount to request. Leave this empty or zero to not request a specific amount.</source>
        <translation>請求的金額 (選填)。留空或填零表示不指定金額。</translation>
    </message>
    <message>
        <source>An optional message to attach to the payment request, which will be displayed when the request is opened.&lt;br&gt;Note: The message will not be sent with the payment over the Kova network.</source>
        <translation>附在付款請求上的訊息 (選填)，開啟請求時會顯示。&lt;br&gt;注意：該訊息不會隨付款在 Kova 網路上傳送。</translation>
    </message>
    <message>
        <source>Maximum 150 characters</source>
        <translation>最多 150 位元組 (每個漢字佔 3 位元組)</translation>
    </message>
    <message>
        <source>Reuse one of the previously used receiving addresses.&lt;br&gt;Reusing addresses has security and privacy issues.&lt;br&gt;Do not use this unless re-generating a payment request made before.</source>
        <translation>重複使用以前的收款位址。&lt;br&gt;重複使用位址存在安全和隱私問題。&lt;br&gt;除非要重新產生以前的付款請求，否則請勿使用。</translation>
    </message>
    <message>
        <source>R&amp;euse an existing receiving address (not recommended)</source>
        <translation>重複使用已有的收款位址 (不建議)(&amp;E)</translation>
    </message>
    <message>
        <source>Request Quicklock</source>
        <translation>請求閃鎖</translation>
    </message>
    <message>
        <source>Use this form to request payments. All fields are &lt;b&gt;optional&lt;/b&gt;.</source>
        <translation>使用此表單請求付款。所有欄位都是&lt;b&gt;選填的&lt;/b&gt;。</translation>
    </message>
    <message>
        <source>Assets</source>
        <translation>資產：</translation>
    </message>
    <message>
        <source>&amp;Label:</source>
        <translation>標籤(&amp;L)：</translation>
    </message>
    <message>
        <source>&amp;Amount:</source>
        <translation>金額(&amp;A)：</translation>
    </message>
    <message>
        <source>&amp;Message:</source>
        <translation>訊息(&amp;M)：</translation>
    </message>
    <message>
        <source>An optional message to attach to the payment request, which will be displayed when the request is opened. Note: The message will not be sent with the payment over the Kova network.</source>
        <translation>附在付款請求上的訊息 (選填)，開啟請求時會顯示。注意：該訊息不會隨付款在 Kova 網路上傳送。</translation>
    </message>
    <message>
        <source>&amp;Request payment</source>
        <translation>請求付款(&amp;R)</translation>
    </message>
    <message>
        <source>Clear</source>
        <translation>清除</translation>
    </message>
    <message>
        <source>Clear all fields of the form.</source>
        <translation>清除表單的所有欄位。</translation>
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
        <translation>QR 碼</translation>
    </message>
    <message>
        <source>Copy &amp;URI</source>
        <translation>複製 URI(&amp;U)</translation>
    </message>
    <message>
        <source>Copy &amp;Address</source>
        <translation>複製位址(&amp;A)</translation>
    </message>
    <message>
        <source>&amp;Save Image...</source>
        <translation>儲存圖片(&amp;S)...</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>關閉</translation>
    </message>
    <message>
        <source>Request payment to %1</source>
        <translation>請求付款給 %1</translation>
    </message>
    <message>
        <source>Payment information</source>
        <translation>付款資訊</translation>
    </message>
    <message>
        <source>URI</source>
        <translation>URI</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>位址</translation>
    </message>
    <message>
        <source>Amount</source>
        <translation>金額</translation>
    </message>
    <message>
        <source>Label</source>
        <translation>標籤</translation>
    </message>
    <message>
        <source>Message</source>
        <translation>訊息</translation>
    </message>
    <message>
        <source>Quicklock</source>
        <translation>閃鎖</translation>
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
        <translation>幣種</translation>
    </message>
</context>
<context>
    <name>RecentRequestsTableModel</name>
    <message>
        <source>(no label)</source>
        <translation>(無標籤)</translation>
    </message>
    <message>
        <source>(no message)</source>
        <translation>(無訊息)</translation>
    </message>
    <message>
        <source>(no amount)</source>
        <translation>(無金額)</translation>
    </message>
    <message>
        <source>Date</source>
        <translation>日期</translation>
    </message>
    <message>
        <source>Label</source>
        <translation>標籤</translation>
    </message>
    <message>
        <source>Message</source>
        <translation>訊息</translation>
    </message>
    <message>
        <source>Amount</source>
        <translation>金額</translation>
    </message>
</context>
<context>
    <name>RecordFilterBar</name>
    <message>
        <source>Show all rows, only those with a watch-only address, or only the others</source>
        <translation>顯示所有行、僅顯示涉及觀察位址的行，或僅顯示其餘的行</translation>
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
        <translation>本週</translation>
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
        <translation>範圍...</translation>
    </message>
    <message>
        <source>Enter address or label to search</source>
        <translation>輸入位址或標籤進行搜尋</translation>
    </message>
    <message>
        <source>Enter assets name to search</source>
        <translation>輸入資產名稱進行搜尋</translation>
    </message>
    <message>
        <source>Enter application name to search</source>
        <translation>輸入應用程式名稱進行搜尋</translation>
    </message>
    <message>
        <source>Enter application id to search</source>
        <translation>輸入應用程式 ID 進行搜尋</translation>
    </message>
    <message>
        <source>Enter manager address to search</source>
        <translation>輸入管理員位址進行搜尋</translation>
    </message>
    <message>
        <source>Min amount</source>
        <translation>最小金額</translation>
    </message>
    <message>
        <source>Range:</source>
        <translation>範圍：</translation>
    </message>
    <message>
        <source>to</source>
        <translation>至</translation>
    </message>
    <message>
        <source>unreasonable date range</source>
        <translation>日期範圍不合理</translation>
    </message>
    <message>
        <source>Start date cannot be later than the end date.</source>
        <translation>開始日期不能晚於結束日期。</translation>
    </message>
    <message>
        <source>End date cannot be earlier than start date.</source>
        <translation>結束日期不能早於開始日期。</translation>
    </message>
</context>
<context>
    <name>RecordTable</name>
    <message>
        <source>Mined</source>
        <translation>挖礦所得</translation>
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
        <translation>混維面額混合</translation>
    </message>
    <message>
        <source>Mixwell Collateral Payment</source>
        <translation>混維支付抵押金</translation>
    </message>
    <message>
        <source>Mixwell Make Collateral Inputs</source>
        <translation>混維建立抵押輸入</translation>
    </message>
    <message>
        <source>Mixwell Create Denominations</source>
        <translation>混維建立面額</translation>
    </message>
    <message>
        <source>Mixwell</source>
        <translation>混維</translation>
    </message>
    <message>
        <source>First Distribute</source>
        <translation>首次發行</translation>
    </message>
    <message>
        <source>Add Distribute</source>
        <translation>追加發行</translation>
    </message>
    <message>
        <source>Transaction status. Hover over this field to show number of confirmations.</source>
        <translation>交易狀態。將滑鼠游標停在此處可顯示確認數。</translation>
    </message>
    <message>
        <source>Whether or not a watch-only address is involved in this transaction.</source>
        <translation>此交易是否涉及觀察位址。</translation>
    </message>
    <message>
        <source>Date</source>
        <translation>日期</translation>
    </message>
    <message>
        <source>Date and time that the transaction was received.</source>
        <translation>收到交易的日期和時間。</translation>
    </message>
    <message>
        <source>Type</source>
        <translation>類型</translation>
    </message>
    <message>
        <source>Type of transaction.</source>
        <translation>交易類型。</translation>
    </message>
    <message>
        <source>Address / Label</source>
        <translation>位址 / 標籤</translation>
    </message>
    <message>
        <source>User-defined intent/purpose of the transaction.</source>
        <translation>使用者為這筆交易定義的用途。</translation>
    </message>
    <message>
        <source>Assets name</source>
        <translation>資產名稱</translation>
    </message>
    <message>
        <source>Amount removed from or added to balance.</source>
        <translation>從餘額中扣除或計入餘額的金額。</translation>
    </message>
    <message>
        <source>Locked transaction status. Hover over this field to show number of confirmations.</source>
        <translation>鎖定交易的狀態。將滑鼠游標停在此處可顯示確認數。</translation>
    </message>
    <message>
        <source>Whether or not a watch-only address is involved in this locked transaction.</source>
        <translation>此鎖定交易是否涉及觀察位址。</translation>
    </message>
    <message>
        <source>Date and time that the locked transaction was received.</source>
        <translation>收到鎖定交易的日期和時間。</translation>
    </message>
    <message>
        <source>Type of locked transaction.</source>
        <translation>鎖定交易的類型。</translation>
    </message>
    <message>
        <source>User-defined intent/purpose of the locked transaction.</source>
        <translation>使用者為這筆鎖定交易定義的用途。</translation>
    </message>
    <message>
        <source>Locked Month</source>
        <translation>鎖定月數</translation>
    </message>
    <message>
        <source>Locked month of transaction.</source>
        <translation>交易鎖定的月數。</translation>
    </message>
    <message>
        <source>Unlocked Height</source>
        <translation>解鎖高度</translation>
    </message>
    <message>
        <source>Unlocked height of transaction.</source>
        <translation>交易解鎖的區塊高度。</translation>
    </message>
    <message>
        <source>Locked Status</source>
        <translation>鎖定狀態</translation>
    </message>
    <message>
        <source>Current locked status: locking or unlocked.</source>
        <translation>目前的鎖定狀態：鎖定中或已解鎖。</translation>
    </message>
    <message>
        <source>Amount removed from or added to locked balance.</source>
        <translation>從鎖定餘額中扣除或計入鎖定餘額的金額。</translation>
    </message>
    <message>
        <source>Date and time that the candy was received.</source>
        <translation>收到糖果的日期和時間。</translation>
    </message>
    <message>
        <source>The Assets name of the candy.</source>
        <translation>糖果所屬資產的名稱。</translation>
    </message>
    <message>
        <source>User-defined intent/purpose of the candy receive.</source>
        <translation>使用者為這次糖果領取定義的用途。</translation>
    </message>
    <message>
        <source>Assets amount</source>
        <translation>資產數量</translation>
    </message>
    <message>
        <source>Date and time that the assets was distributed.</source>
        <translation>資產發行的日期和時間。</translation>
    </message>
    <message>
        <source>Assets name of distribute.</source>
        <translation>所發行資產的名稱。</translation>
    </message>
    <message>
        <source>Type of assets distribute.</source>
        <translation>資產發行的類型。</translation>
    </message>
    <message>
        <source>User-defined intent/purpose of the assets distribute.</source>
        <translation>使用者為這次資產發行定義的用途。</translation>
    </message>
    <message>
        <source>Date and time that the application was registed.</source>
        <translation>應用程式註冊的日期和時間。</translation>
    </message>
    <message>
        <source>Application Name</source>
        <translation>應用程式名稱</translation>
    </message>
    <message>
        <source>Application Name of assets regist.</source>
        <translation>所註冊應用程式的名稱。</translation>
    </message>
    <message>
        <source>Application ID</source>
        <translation>應用程式 ID</translation>
    </message>
    <message>
        <source>Application ID of assets regist.</source>
        <translation>所註冊應用程式的 ID。</translation>
    </message>
    <message>
        <source>Manager Address</source>
        <translation>管理員位址</translation>
    </message>
    <message>
        <source>Manager address of assets regist.</source>
        <translation>所註冊應用程式的管理員位址。</translation>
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
        <translation>付給自己</translation>
    </message>
    <message>
        <source>Other</source>
        <translation>其他</translation>
    </message>
    <message>
        <source>Export Transaction History</source>
        <translation>匯出交易紀錄</translation>
    </message>
    <message>
        <source>The transaction history was successfully saved to %1.</source>
        <translation>交易紀錄已儲存到 %1。</translation>
    </message>
    <message>
        <source>There was an error trying to save the transaction history to %1.</source>
        <translation>將交易紀錄儲存到 %1 時發生錯誤。</translation>
    </message>
    <message>
        <source>Label</source>
        <translation>標籤</translation>
    </message>
    <message>
        <source>Address</source>
        <translation>位址</translation>
    </message>
    <message>
        <source>Asset Name</source>
        <translation>資產名稱</translation>
    </message>
    <message>
        <source>Export Locked Transaction History</source>
        <translation>匯出鎖定交易紀錄</translation>
    </message>
    <message>
        <source>The locked transaction history was successfully saved to %1.</source>
        <translation>鎖定交易紀錄已儲存到 %1。</translation>
    </message>
    <message>
        <source>There was an error trying to save the locked transaction history to %1.</source>
        <translation>將鎖定交易紀錄儲存到 %1 時發生錯誤。</translation>
    </message>
    <message>
        <source>Export Get Candy History</source>
        <translation>匯出糖果領取紀錄</translation>
    </message>
    <message>
        <source>The get candy history was successfully saved to %1.</source>
        <translation>糖果領取紀錄已儲存到 %1。</translation>
    </message>
    <message>
        <source>There was an error trying to save the get candy history to %1.</source>
        <translation>將糖果領取紀錄儲存到 %1 時發生錯誤。</translation>
    </message>
    <message>
        <source>Copy asset ID</source>
        <translation>複製資產 ID</translation>
    </message>
    <message>
        <source>Export Assets Distribute History</source>
        <translation>匯出資產發行紀錄</translation>
    </message>
    <message>
        <source>The assets distribute history was successfully saved to %1.</source>
        <translation>資產發行紀錄已儲存到 %1。</translation>
    </message>
    <message>
        <source>There was an error trying to save the assets distribute history to %1.</source>
        <translation>將資產發行紀錄儲存到 %1 時發生錯誤。</translation>
    </message>
    <message>
        <source>Copy application name</source>
        <translation>複製應用程式名稱</translation>
    </message>
    <message>
        <source>Copy application ID</source>
        <translation>複製應用程式 ID</translation>
    </message>
    <message>
        <source>Export Application Registry History</source>
        <translation>匯出應用程式註冊紀錄</translation>
    </message>
    <message>
        <source>The Application registry history was successfully saved to %1.</source>
        <translation>應用程式註冊紀錄已儲存到 %1。</translation>
    </message>
    <message>
        <source>There was an error trying to save the Application registry history to %1.</source>
        <translation>將應用程式註冊紀錄儲存到 %1 時發生錯誤。</translation>
    </message>
    <message>
        <source>Admin Address</source>
        <translation>管理員位址</translation>
    </message>
    <message>
        <source>Confirmed</source>
        <translation>已確認</translation>
    </message>
    <message>
        <source>Watch-only</source>
        <translation>觀察位址</translation>
    </message>
    <message>
        <source>Copy amount</source>
        <translation>複製金額</translation>
    </message>
    <message>
        <source>Copy asset name</source>
        <translation>複製資產名稱</translation>
    </message>
    <message>
        <source>Locked Month</source>
        <comment>exported</comment>
        <translation>鎖定月數</translation>
    </message>
    <message>
        <source>Unlocked Height</source>
        <comment>exported</comment>
        <translation>解鎖高度</translation>
    </message>
    <message>
        <source>Locked Status</source>
        <comment>exported</comment>
        <translation>鎖定狀態</translation>
    </message>
</context>
<context>
    <name>RecordView</name>
    <message>
        <source>Copy address</source>
        <translation>複製位址</translation>
    </message>
    <message>
        <source>Copy label</source>
        <translation>複製標籤</translation>
    </message>
    <message>
        <source>Copy transaction ID</source>
        <translation>複製交易 ID</translation>
    </message>
    <message>
        <source>Copy raw transaction</source>
        <translation>複製原始交易</translation>
    </message>
    <message>
        <source>Copy full transaction details</source>
        <translation>複製完整的交易詳情</translation>
    </message>
    <message>
        <source>Show transaction details</source>
        <translation>顯示交易詳情</translation>
    </message>
    <message>
        <source>Abandon transaction</source>
        <translation>放棄交易</translation>
    </message>
    <message>
        <source>Edit label</source>
        <translation>編輯標籤</translation>
    </message>
    <message>
        <source>Comma separated file (*.csv)</source>
        <translation>逗號分隔檔案 (*.csv)</translation>
    </message>
    <message>
        <source>Exporting Successful</source>
        <translation>匯出成功</translation>
    </message>
    <message>
        <source>Exporting Failed</source>
        <translation>匯出失敗</translation>
    </message>
    <message>
        <source>Transaction ID</source>
        <translation>交易 ID</translation>
    </message>
    <message>
        <source>Do you want to abandon this transaction?</source>
        <translation>要放棄這筆交易嗎？</translation>
    </message>
    <message>
        <source>Its coins can then be spent again. But others may still hold it and confirm it later: whoever has been paid anew by then is paid twice.</source>
        <translation>此後可以再次花費其中的幣。但其他人可能仍保留著這筆交易，並在以後確認它：如果那時您已重新付款，對方就會收到兩次付款。</translation>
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
        <translation>交易未被放棄：它在此期間已發出或得到確認，或者磁碟沒有足夠的空間來記錄。</translation>
    </message>
</context>
<context>
    <name>RequestHistory</name>
    <message>
        <source>Show</source>
        <translation>顯示</translation>
    </message>
    <message>
        <source>Show the selected request (does the same as double clicking an entry)</source>
        <translation>顯示選取的請求 (與按兩下項目相同)</translation>
    </message>
    <message>
        <source>Remove</source>
        <translation>移除</translation>
    </message>
    <message>
        <source>Remove the selected entries from the list</source>
        <translation>從清單中移除選取的項目</translation>
    </message>
    <message>
        <source>Requested payments history</source>
        <translation>付款請求紀錄</translation>
    </message>
    <message>
        <source>Copy URI</source>
        <translation>複製 URI</translation>
    </message>
    <message>
        <source>Copy label</source>
        <translation>複製標籤</translation>
    </message>
    <message>
        <source>Copy message</source>
        <translation>複製訊息</translation>
    </message>
    <message>
        <source>Copy amount</source>
        <translation>複製金額</translation>
    </message>
    <message>
        <source>This wallet cannot spend what is paid to the address of the request. Remove it, and make a new one.</source>
        <translation>此錢包無法花費支付到該請求位址的款項。請刪除該請求，並建立新的請求。</translation>
    </message>
    <message>
        <source>Remove requests</source>
        <translation>移除付款請求</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message numerus="yes">
        <source>Remove %n request(s) from the list? What is paid for them still arrives.</source>
        <translation>
            <numerusform>要從清單中移除 %n 個付款請求嗎？為其支付的款項仍會到帳。</numerusform>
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
        <translation>資產：</translation>
    </message>
    <message>
        <source>S&amp;end</source>
        <translation>傳送(&amp;E)</translation>
    </message>
    <message>
        <source>Confirm the send action</source>
        <translation>確認傳送</translation>
    </message>
    <message>
        <source>Clear &amp;All</source>
        <translation>全部清除(&amp;A)</translation>
    </message>
    <message>
        <source>Clear all fields of the form.</source>
        <translation>清除表單的所有欄位。</translation>
    </message>
    <message>
        <source>Add &amp;Recipient</source>
        <translation>新增收款人(&amp;R)</translation>
    </message>
    <message>
        <source>Send to multiple recipients at once</source>
        <translation>一次向多個收款人付款</translation>
    </message>
    <message>
        <source>Mixwell</source>
        <translation>混維</translation>
    </message>
    <message>
        <source>Quicklock</source>
        <translation>閃鎖</translation>
    </message>
    <message>
        <source>Balance:</source>
        <translation>餘額：</translation>
    </message>
    <message>
        <source>Kova Core</source>
        <translation>Kova Core</translation>
    </message>
    <message>
        <source>Can not use Mixwell or Quicklock if you create locked transaction</source>
        <translation>建立鎖定交易時不能使用混維或閃鎖</translation>
    </message>
    <message>
        <source>Yes</source>
        <translation>是</translation>
    </message>
    <message>
        <source>Confirm send coins</source>
        <translation>確認付款</translation>
    </message>
    <message>
        <source>Cancel</source>
        <translation>取消</translation>
    </message>
    <message>
        <source>The link asks for a payment in %1, but the form holds one in %2. One payment cannot do both.

Empty the form and take the link? With Cancel the form stays as it is, and you can open the link again later.</source>
        <translation>此連結要求以 %1 付款，但表單中是以 %2 付款。一次付款無法同時使用兩者。

要清空表單並採用此連結嗎？選擇「取消」則表單保持不變，您可以稍後再打開此連結。</translation>
    </message>
    <message>
        <source>The payment leaves %1. The page Transactions shows when it has been sent.</source>
        <translation>付款將%1發出。「交易紀錄」頁面會顯示它是否已傳送。</translation>
    </message>
</context>
<context>
    <name>SendCoinsEntry</name>
    <message>
        <source>This is an unauthenticated payment request.</source>
        <translation>這是未經認證的付款請求。</translation>
    </message>
    <message>
        <source>This is an authenticated payment request.</source>
        <translation>這是經過認證的付款請求。</translation>
    </message>
    <message>
        <source>The Kova address to send the payment to</source>
        <translation>收款方的 Kova 位址</translation>
    </message>
    <message>
        <source>The Kova amount to send</source>
        <translation>要傳送的 Kova 金額</translation>
    </message>
    <message>
        <source>&amp;Locked Month:</source>
        <translation>鎖定月數(&amp;L)：</translation>
    </message>
    <message>
        <source>The fee will be deducted from the amount being sent. The recipient will receive a lower amount of Kova than you enter in the amount field. If multiple recipients are selected, the fee is split equally.</source>
        <translation>手續費將從傳送的金額中扣除，收款人收到的 Kova 會少於您輸入的金額。如果選擇了多個收款人，手續費由他們平均分擔。</translation>
    </message>
    <message>
        <source>S&amp;ubtract fee from amount</source>
        <translation>從金額中扣除手續費(&amp;U)</translation>
    </message>
    <message>
        <source>Enter a label for this address to add it to the list of used addresses</source>
        <translation>為此位址輸入標籤，將其加入用過的位址清單</translation>
    </message>
    <message>
        <source>Enter a label for this address to add it to your address book</source>
        <translation>為此位址輸入標籤，將其加入通訊錄</translation>
    </message>
    <message>
        <source>The memo content will be written into the block chain, which everyone can see</source>
        <translation>備註內容將寫入區塊鏈，所有人都能看到</translation>
    </message>
    <message>
        <source>&amp;Message:</source>
        <translation>訊息(&amp;M)：</translation>
    </message>
    <message>
        <source>Pay &amp;To:</source>
        <translation>付給(&amp;T)：</translation>
    </message>
    <message>
        <source>&amp;Label:</source>
        <translation>標籤(&amp;L)：</translation>
    </message>
    <message>
        <source>A&amp;mount:</source>
        <translation>金額(&amp;M)：</translation>
    </message>
    <message>
        <source>Memo:</source>
        <translation>備註：</translation>
    </message>
    <message>
        <source>Pay To:</source>
        <translation>付給：</translation>
    </message>
    <message>
        <source>Remove this entry</source>
        <translation>移除此項目</translation>
    </message>
    <message>
        <source>The recipient can spend the coins only when these months are over. Nothing frees them earlier.</source>
        <translation>收款人要等這些月份過後才能花費這些幣，沒有辦法提前解鎖。</translation>
    </message>
    <message>
        <source>Lo&amp;ck the coins</source>
        <translation>鎖定這些幣(&amp;C)</translation>
    </message>
    <message>
        <source>The network passes on no amount as small as this.</source>
        <translation>金額太小，網路不會轉發。</translation>
    </message>
    <message>
        <source>Enter the amount that you want to pay.</source>
        <translation>請輸入要支付的金額。</translation>
    </message>
    <message>
        <source>The locked month of transaction</source>
        <translation>交易鎖定的月數</translation>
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
        <translation>匿名資金</translation>
    </message>
    <message>
        <source>any available funds (not anonymous)</source>
        <translation>任何可用資金 (非匿名)</translation>
    </message>
    <message>
        <source>and Quicklock</source>
        <translation>和閃鎖</translation>
    </message>
    <message>
        <source>%1 to %2</source>
        <translation>%1 付給 %2</translation>
    </message>
    <message>
        <source>(mixwell requires this amount to be rounded up to the nearest %1).</source>
        <translation>(混維要求將此金額無條件進位到 %1 的整數倍)。</translation>
    </message>
    <message>
        <source>are added as transaction fee</source>
        <translation>作為交易手續費另行支付</translation>
    </message>
    <message>
        <source>Total Amount = &lt;b&gt;%1 %2&lt;/b&gt;&lt;br /&gt;</source>
        <translation>總金額 = &lt;b&gt;%1 %2&lt;/b&gt;&lt;br /&gt;</translation>
    </message>
    <message>
        <source>Total Amount = &lt;b&gt;%1&lt;/b&gt;&lt;br /&gt;= %2</source>
        <translation>總金額 = &lt;b&gt;%1&lt;/b&gt;&lt;br /&gt;= %2</translation>
    </message>
    <message>
        <source>Are you sure you want to send?</source>
        <translation>確定要傳送嗎？</translation>
    </message>
    <message>
        <source>&lt;b&gt;(%1 of %2 entries displayed)&lt;/b&gt;</source>
        <translation>&lt;b&gt;(已顯示 %2 個項目中的 %1 個)&lt;/b&gt;</translation>
    </message>
    <message>
        <source>The amount to pay must be larger than 0.</source>
        <translation>付款金額必須大於 0。</translation>
    </message>
    <message>
        <source>The recipient address is not valid. Please recheck.</source>
        <translation>收款位址無效，請重新檢查。</translation>
    </message>
    <message>
        <source>The amount exceeds your balance.</source>
        <translation>金額超過了您的餘額。</translation>
    </message>
    <message>
        <source>The total exceeds your balance when the %1 transaction fee is included.</source>
        <translation>計入 %1 的交易手續費後，總額超過了您的餘額。</translation>
    </message>
    <message>
        <source>Duplicate address found: addresses should only be used once each.</source>
        <translation>發現重複的位址：每個位址只能使用一次。</translation>
    </message>
    <message>
        <source>Transaction creation failed!</source>
        <translation>建立交易失敗！</translation>
    </message>
    <message>
        <source>The transaction was rejected! This might happen if some of the coins in your wallet were already spent, such as if you used a copy of wallet.dat and coins were spent in the copy but not marked as spent here.</source>
        <translation>交易被拒絕！如果錢包中的一些幣已被花費，就可能出現這種情況，例如您用 wallet.dat 的副本花費了這些幣，而這裡尚未將其標記為已花費。</translation>
    </message>
    <message>
        <source>A fee higher than %1 is considered an absurdly high fee.</source>
        <translation>高於 %1 的手續費被視為過高。</translation>
    </message>
    <message>
        <source>Payment request expired.</source>
        <translation>付款請求已過期。</translation>
    </message>
    <message>
        <source>Wallet unavailable.</source>
        <translation>錢包不可用。</translation>
    </message>
    <message>
        <source>Invalid receiver&apos;s address.</source>
        <translation>無效的收款位址。</translation>
    </message>
    <message>
        <source>Get asset id fail.</source>
        <translation>無法取得資產 ID。</translation>
    </message>
    <message>
        <source>Invalid asset id.</source>
        <translation>無效的資產 ID。</translation>
    </message>
    <message>
        <source>Non-existent asset id.</source>
        <translation>資產 ID 不存在。</translation>
    </message>
    <message>
        <source>Amount out of range.</source>
        <translation>金額超出範圍。</translation>
    </message>
    <message>
        <source>Invalid asset amount.</source>
        <translation>無效的資產數量。</translation>
    </message>
    <message>
        <source>Invalid locked month (min: 1, max: 120).</source>
        <translation>無效的鎖定月數 (最少 1，最多 120)。</translation>
    </message>
    <message>
        <source>Invalid remarks.</source>
        <translation>無效的備註。</translation>
    </message>
    <message>
        <source>Please enter the wallet passphrase with walletpassphrase first.</source>
        <translation>請先解鎖錢包。</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled.</source>
        <translation>點對點功能不存在或已停用。</translation>
    </message>
    <message>
        <source>Insufficient KOVA funds.</source>
        <translation>KOVA 餘額不足。</translation>
    </message>
    <message>
        <source>Insufficient asset funds.</source>
        <translation>資產餘額不足。</translation>
    </message>
    <message>
        <source>This asset transaction create fail!</source>
        <translation>建立資產交易失敗！</translation>
    </message>
    <message>
        <source>The transaction was rejected! The transaction (partial) amount has been sealed.</source>
        <translation>交易被拒絕！該交易的 (部分) 金額已被封存。</translation>
    </message>
    <message numerus="yes">
        <source>Locked for %n month(s). Nothing frees it earlier.</source>
        <translation>
            <numerusform>鎖定 %n 個月，沒有辦法提前解鎖。</numerusform>
        </translation>
    </message>
    <message>
        <source>Memo that everybody can read for ever:</source>
        <translation>任何人永遠都能讀到的備註：</translation>
    </message>
    <message>
        <source>The name comes from the link. Your address book has it for another address:</source>
        <translation>此名稱來自連結。在您的通訊錄中，它屬於另一個位址：</translation>
    </message>
    <message>
        <source>The payment was not sent, because the wallet does not know the newest blocks of the network yet. You can send it as soon as the wallet is up to date, which needs a connection to the network.</source>
        <translation>付款未傳送，因為錢包尚未取得網路的最新區塊。錢包同步到最新後即可傳送，這需要連線到網路。</translation>
    </message>
    <message>
        <source>You pay in %1.</source>
        <translation>您以%1付款。</translation>
    </message>
</context>
<context>
    <name>ShutdownWindow</name>
    <message>
        <source>Kova Core is shutting down...</source>
        <translation>Kova Core 正在關閉...</translation>
    </message>
    <message>
        <source>Do not shut down the computer until this window disappears.</source>
        <translation>在此視窗消失之前，請勿關閉電腦。</translation>
    </message>
</context>
<context>
    <name>SignVerifyMessageDialog</name>
    <message>
        <source>Signatures - Sign / Verify a Message</source>
        <translation>簽章 - 簽署 / 驗證訊息</translation>
    </message>
    <message>
        <source>&amp;Sign Message</source>
        <translation>簽署訊息(&amp;S)</translation>
    </message>
    <message>
        <source>&amp;Verify Message</source>
        <translation>驗證訊息(&amp;V)</translation>
    </message>
    <message>
        <source>You can sign messages/agreements with your addresses to prove you can receive Kova sent to them. Be careful not to sign anything vague or random, as phishing attacks may try to trick you into signing your identity over to them. Only sign fully-detailed statements you agree to.</source>
        <translation>您可以用自己的位址簽署訊息或協議，以證明您能收到發往該位址的 Kova。請勿簽署含糊或隨機的內容，釣魚攻擊可能藉此騙取您的身分。只簽署您同意且內容完整的聲明。</translation>
    </message>
    <message>
        <source>The Kova address to sign the message with</source>
        <translation>用來簽署訊息的 Kova 位址</translation>
    </message>
    <message>
        <source>Enter the message you want to sign here</source>
        <translation>在此輸入要簽署的訊息</translation>
    </message>
    <message>
        <source>Message to be signed</source>
        <translation>要簽署的訊息</translation>
    </message>
    <message>
        <source>Click &quot;Sign Message&quot; to generate signature</source>
        <translation>按一下「簽署訊息」以產生簽章</translation>
    </message>
    <message>
        <source>Copy the current signature to the system clipboard</source>
        <translation>將目前簽章複製到剪貼簿</translation>
    </message>
    <message>
        <source>Signature</source>
        <translation>簽章</translation>
    </message>
    <message>
        <source>Sign &amp;Message</source>
        <translation>簽署訊息(&amp;M)</translation>
    </message>
    <message>
        <source>Sign the message to prove you own this Kova address</source>
        <translation>簽署訊息，以證明您擁有此 Kova 位址</translation>
    </message>
    <message>
        <source>Clear &amp;All</source>
        <translation>全部清除(&amp;A)</translation>
    </message>
    <message>
        <source>Reset all sign message fields</source>
        <translation>清除簽署訊息的所有欄位</translation>
    </message>
    <message>
        <source>Enter the receiver&apos;s address, message (ensure you copy line breaks, spaces, tabs, etc. exactly) and signature below to verify the message. Be careful not to read more into the signature than what is in the signed message itself, to avoid being tricked by a man-in-the-middle attack. Note that this only proves the signing party receives with the address, it cannot prove sendership of any transaction!</source>
        <translation>請在下面輸入收款人的位址、訊息 (換行、空格、定位字元等必須完全一致) 和簽章以驗證訊息。請勿從簽章中推斷出訊息本身之外的含義，以免遭受中間人攻擊。請注意，這只能證明簽署者用該位址收款，不能證明任何交易的傳送者！</translation>
    </message>
    <message>
        <source>The Kova address the message was signed with</source>
        <translation>簽署訊息的 Kova 位址</translation>
    </message>
    <message>
        <source>Input message</source>
        <translation>輸入訊息</translation>
    </message>
    <message>
        <source>Input signature</source>
        <translation>輸入簽章</translation>
    </message>
    <message>
        <source>Verify &amp;Message</source>
        <translation>驗證訊息(&amp;M)</translation>
    </message>
    <message>
        <source>Verify the message to ensure it was signed with the specified Kova address</source>
        <translation>驗證訊息，確認它由指定的 Kova 位址簽署</translation>
    </message>
    <message>
        <source>Reset all verify message fields</source>
        <translation>清除驗證訊息的所有欄位</translation>
    </message>
    <message>
        <source>The entered address does not refer to a key.</source>
        <translation>輸入的位址沒有對應的金鑰。</translation>
    </message>
    <message>
        <source>The entered address is invalid.</source>
        <translation>輸入的位址無效。</translation>
    </message>
    <message>
        <source>Please check the address and try again.</source>
        <translation>請檢查位址後再試一次。</translation>
    </message>
    <message>
        <source>Wallet unlock was cancelled.</source>
        <translation>已取消解鎖錢包。</translation>
    </message>
    <message>
        <source>Private key for the entered address is not available.</source>
        <translation>沒有所輸入位址的私鑰。</translation>
    </message>
    <message>
        <source>Message signing failed.</source>
        <translation>訊息簽署失敗。</translation>
    </message>
    <message>
        <source>Message signed.</source>
        <translation>訊息已簽署。</translation>
    </message>
    <message>
        <source>Please check the signature and try again.</source>
        <translation>請檢查簽章後再試一次。</translation>
    </message>
    <message>
        <source>The signature could not be decoded.</source>
        <translation>無法解碼簽章。</translation>
    </message>
    <message>
        <source>The signature did not match the message digest.</source>
        <translation>簽章與訊息摘要不符。</translation>
    </message>
    <message>
        <source>Message verified.</source>
        <translation>訊息驗證通過。</translation>
    </message>
    <message>
        <source>Message verification failed.</source>
        <translation>訊息驗證失敗。</translation>
    </message>
    <message>
        <source>This text is not signed: the network would read it as a record of a masternode, and whoever wrote it could take over yours and its rewards.</source>
        <translation>此文字未被簽署：網路會將其視為主節點的紀錄，文字的作者可能藉此接管您的主節點及其收益。</translation>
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
        <translation>[測試網]</translation>
    </message>
    <message>
        <source>[regtest]</source>
        <translation>[回歸測試網]</translation>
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
        <translation>還原</translation>
    </message>
    <message>
        <source>Maximize</source>
        <translation>最大化</translation>
    </message>
    <message>
        <source>Close and exit</source>
        <translation>關閉並結束</translation>
    </message>
    <message>
        <source>&amp;File</source>
        <translation>檔案(&amp;F)</translation>
    </message>
    <message>
        <source>&amp;Settings</source>
        <translation>設定(&amp;S)</translation>
    </message>
    <message>
        <source>&amp;Tools</source>
        <translation>工具(&amp;T)</translation>
    </message>
    <message>
        <source>&amp;Help</source>
        <translation>說明(&amp;H)</translation>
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
        <translation>%1/離線</translation>
    </message>
    <message>
        <source>%1 confirmations</source>
        <translation>%1 個確認</translation>
    </message>
    <message>
        <source>0/unconfirmed, %1</source>
        <translation>0/未確認，%1</translation>
    </message>
    <message>
        <source>in memory pool</source>
        <translation>在記憶池中</translation>
    </message>
    <message>
        <source>not in memory pool</source>
        <translation>不在記憶池中</translation>
    </message>
    <message>
        <source>abandoned</source>
        <translation>已放棄</translation>
    </message>
    <message>
        <source>verified via Quicklock</source>
        <translation>已透過閃鎖驗證</translation>
    </message>
    <message>
        <source>Quicklock verification failed</source>
        <translation>閃鎖驗證失敗</translation>
    </message>
    <message>
        <source>Quicklock verification in progress - %1 of %2 signatures</source>
        <translation>正在進行閃鎖驗證 - %2 個簽章中已有 %1 個</translation>
    </message>
    <message>
        <source>Open until %1</source>
        <translation>%1 之前未定</translation>
    </message>
    <message numerus="yes">
        <source>Open for %n more block(s)</source>
        <translation>
            <numerusform>還有 %n 個區塊未定</numerusform>
        </translation>
    </message>
    <message>
        <source>conflicted</source>
        <translation>有衝突</translation>
    </message>
    <message>
        <source>, has not been successfully broadcast yet</source>
        <translation>，尚未成功廣播</translation>
    </message>
    <message numerus="yes">
        <source>, broadcast through %n node(s)</source>
        <translation>
            <numerusform>，已透過 %n 個節點廣播</numerusform>
        </translation>
    </message>
    <message>
        <source>Status</source>
        <translation>狀態</translation>
    </message>
    <message>
        <source>Date</source>
        <translation>日期</translation>
    </message>
    <message>
        <source>Source</source>
        <translation>來源</translation>
    </message>
    <message>
        <source>Generated</source>
        <translation>產生</translation>
    </message>
    <message>
        <source>From</source>
        <translation>來自</translation>
    </message>
    <message>
        <source>own address</source>
        <translation>自己的位址</translation>
    </message>
    <message>
        <source>watch-only</source>
        <translation>觀察位址</translation>
    </message>
    <message>
        <source>label</source>
        <translation>標籤</translation>
    </message>
    <message>
        <source>unknown</source>
        <translation>未知</translation>
    </message>
    <message>
        <source>To</source>
        <translation>付給</translation>
    </message>
    <message>
        <source>Credit</source>
        <translation>收入</translation>
    </message>
    <message numerus="yes">
        <source>matures in %n more block(s)</source>
        <translation>
            <numerusform>再過 %n 個區塊成熟</numerusform>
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
        <translation>總支出</translation>
    </message>
    <message>
        <source>Total credit</source>
        <translation>總收入</translation>
    </message>
    <message>
        <source>Transaction fee</source>
        <translation>交易手續費</translation>
    </message>
    <message>
        <source>Net amount</source>
        <translation>淨額</translation>
    </message>
    <message>
        <source>Locked amount</source>
        <translation>鎖定金額</translation>
    </message>
    <message>
        <source>Unlocked height</source>
        <translation>解鎖高度</translation>
    </message>
    <message>
        <source>Message</source>
        <translation>訊息</translation>
    </message>
    <message>
        <source>Comment</source>
        <translation>備註</translation>
    </message>
    <message>
        <source>Application Name</source>
        <translation>應用程式名稱</translation>
    </message>
    <message>
        <source>Application Dev Type</source>
        <translation>應用程式開發者類型</translation>
    </message>
    <message>
        <source>Personal</source>
        <translation>個人</translation>
    </message>
    <message>
        <source>Company</source>
        <translation>企業</translation>
    </message>
    <message>
        <source>Personal Name</source>
        <translation>個人姓名</translation>
    </message>
    <message>
        <source>Company Name</source>
        <translation>企業名稱</translation>
    </message>
    <message>
        <source>Application Web URL</source>
        <translation>應用程式網址</translation>
    </message>
    <message>
        <source>Application Logo URL</source>
        <translation>應用程式圖示網址</translation>
    </message>
    <message>
        <source>Application Cover URL</source>
        <translation>應用程式封面網址</translation>
    </message>
    <message>
        <source>Application Desc</source>
        <translation>應用程式描述</translation>
    </message>
    <message>
        <source>Application ID</source>
        <translation>應用程式 ID</translation>
    </message>
    <message>
        <source>Manager Address</source>
        <translation>管理員位址</translation>
    </message>
    <message>
        <source>Asset Name</source>
        <translation>資產名稱</translation>
    </message>
    <message>
        <source>Asset Short Name</source>
        <translation>資產簡稱</translation>
    </message>
    <message>
        <source>Assets Unit</source>
        <translation>資產單位</translation>
    </message>
    <message>
        <source>Assets Total Amount</source>
        <translation>資產總量</translation>
    </message>
    <message>
        <source>Assets First Issue Amount</source>
        <translation>資產首次發行量</translation>
    </message>
    <message>
        <source>Assets Actual Amount</source>
        <translation>資產實際發行量</translation>
    </message>
    <message>
        <source>Assets Decimals</source>
        <translation>資產小數位數</translation>
    </message>
    <message>
        <source>Assets Desc</source>
        <translation>資產描述</translation>
    </message>
    <message>
        <source>Assets Remarks</source>
        <translation>資產備註</translation>
    </message>
    <message>
        <source>Assets Destory</source>
        <translation>資產可銷毀</translation>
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
        <translation>發放糖果</translation>
    </message>
    <message>
        <source>Assets Candy Amount</source>
        <translation>糖果數量</translation>
    </message>
    <message>
        <source>Assets Candy Expired</source>
        <translation>糖果有效期</translation>
    </message>
    <message>
        <source>Assets ID</source>
        <translation>資產 ID</translation>
    </message>
    <message>
        <source>Add Assets Remarks</source>
        <translation>追加發行備註</translation>
    </message>
    <message>
        <source>Add Assets ID</source>
        <translation>追加資產 ID</translation>
    </message>
    <message>
        <source>Add Assets Amount</source>
        <translation>追加數量</translation>
    </message>
    <message>
        <source>Get Candy Amount</source>
        <translation>領取的糖果數量</translation>
    </message>
    <message>
        <source>Get Candy Address</source>
        <translation>領取糖果的位址</translation>
    </message>
    <message>
        <source>Candy Asset ID</source>
        <translation>糖果的資產 ID</translation>
    </message>
    <message>
        <source>Transaction ID</source>
        <translation>交易 ID</translation>
    </message>
    <message>
        <source>Transaction total size</source>
        <translation>交易總大小</translation>
    </message>
    <message>
        <source>Merchant</source>
        <translation>商家</translation>
    </message>
    <message>
        <source>Generated coins must mature %1 blocks before they can be spent. When you generated this block, it was broadcast to the network to be added to the block chain. If it fails to get into the chain, its state will change to &quot;not accepted&quot; and it won&apos;t be spendable. This may occasionally happen if another node generates a block within a few seconds of yours.</source>
        <translation>新產生的幣要經過 %1 個區塊成熟後才能花費。您產生的區塊已廣播到網路，等待加入區塊鏈。如果未能上鏈，其狀態將變為「未被接受」，且無法花費。如果其他節點在幾秒之內也產生了區塊，偶爾會出現這種情況。</translation>
    </message>
    <message>
        <source>Debug information</source>
        <translation>除錯資訊</translation>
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
        <translation>輸入</translation>
    </message>
    <message>
        <source>Amount</source>
        <translation>金額</translation>
    </message>
    <message>
        <source>%1 of %2 recommended confirmations</source>
        <translation>已有 %1 個確認（建議 %2 個）</translation>
    </message>
    <message>
        <source>Cost of the asset</source>
        <translation>發行資產的費用</translation>
    </message>
    <message>
        <source>Cost of the application</source>
        <translation>註冊應用的費用</translation>
    </message>
    <message>
        <source>Currency</source>
        <translation>幣種</translation>
    </message>
    <message>
        <source>Locked</source>
        <translation>鎖定</translation>
    </message>
    <message numerus="yes">
        <source>for %n month(s) from the payment on</source>
        <translation>
            <numerusform>自付款起 %n 個月</numerusform>
        </translation>
    </message>
    <message>
        <source>0/unconfirmed, will be sent %1</source>
        <translation>0/未確認，將%1傳送</translation>
    </message>
</context>
<context>
    <name>TransactionDescDialog</name>
    <message>
        <source>Transaction details</source>
        <translation>交易詳情</translation>
    </message>
    <message>
        <source>This pane shows a detailed description of the transaction</source>
        <translation>此處顯示交易的詳細資訊</translation>
    </message>
    <message>
        <source>Close</source>
        <translation>關閉</translation>
    </message>
</context>
<context>
    <name>TransactionTableModel</name>
    <message>
        <source>Confirmed (%1 confirmations)</source>
        <translation>已確認 (%1 個確認)</translation>
    </message>
    <message>
        <source>Open until %1</source>
        <translation>%1 之前未定</translation>
    </message>
    <message numerus="yes">
        <source>Open for %n more block(s)</source>
        <translation>
            <numerusform>還有 %n 個區塊未定</numerusform>
        </translation>
    </message>
    <message>
        <source>Offline</source>
        <translation>離線</translation>
    </message>
    <message>
        <source>Unconfirmed</source>
        <translation>未確認</translation>
    </message>
    <message>
        <source>Confirming (%1 of %2 recommended confirmations)</source>
        <translation>確認中 (建議 %2 個確認，已有 %1 個)</translation>
    </message>
    <message>
        <source>Conflicted</source>
        <translation>有衝突</translation>
    </message>
    <message>
        <source>Abandoned</source>
        <translation>已放棄</translation>
    </message>
    <message>
        <source>Immature (%1 confirmations, will be available after %2)</source>
        <translation>未成熟 (%1 個確認，達到 %2 個後可用)</translation>
    </message>
    <message>
        <source>This block was not received by any other nodes and will probably not be accepted!</source>
        <translation>沒有其他節點收到此區塊，它很可能不會被接受！</translation>
    </message>
    <message>
        <source>Generated but not accepted</source>
        <translation>已產生但未被接受</translation>
    </message>
    <message>
        <source>Mined</source>
        <translation>挖礦所得</translation>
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
        <translation>付給自己</translation>
    </message>
    <message>
        <source>Received via Mixwell</source>
        <translation>透過混維收款</translation>
    </message>
    <message>
        <source>Mixwell Denominate</source>
        <translation>混維面額混合</translation>
    </message>
    <message>
        <source>Mixwell Collateral Payment</source>
        <translation>混維支付抵押金</translation>
    </message>
    <message>
        <source>Mixwell Make Collateral Inputs</source>
        <translation>混維建立抵押輸入</translation>
    </message>
    <message>
        <source>Mixwell Create Denominations</source>
        <translation>混維建立面額</translation>
    </message>
    <message>
        <source>Mixwell</source>
        <translation>混維</translation>
    </message>
    <message>
        <source> [sealed]</source>
        <translation> [已封存]</translation>
    </message>
    <message>
        <source>First Distribute</source>
        <translation>首次發行</translation>
    </message>
    <message>
        <source>Add Distribute</source>
        <translation>追加發行</translation>
    </message>
    <message>
        <source>(no label)</source>
        <translation>(無標籤)</translation>
    </message>
    <message>
        <source>watch-only</source>
        <translation>觀察位址</translation>
    </message>
    <message>
        <source>(n/a)</source>
        <translation>(無)</translation>
    </message>
    <message>
        <source>Invalid: Conflicted</source>
        <translation>無效：有衝突</translation>
    </message>
    <message>
        <source>Locking</source>
        <translation>鎖定中</translation>
    </message>
    <message>
        <source>Unlocked</source>
        <translation>已解鎖</translation>
    </message>
    <message>
        <source>Cost of an asset</source>
        <translation>發行資產的費用</translation>
    </message>
    <message>
        <source>Cost of an application</source>
        <translation>註冊應用程式的費用</translation>
    </message>
    <message numerus="yes">
        <source> [locked %n month(s)]</source>
        <translation>
            <numerusform> [鎖定 %n 個月]</numerusform>
        </translation>
    </message>
    <message>
        <source>Destroyed</source>
        <translation>已銷毀</translation>
    </message>
    <message>
        <source>Given as candy</source>
        <translation>作為糖果發放</translation>
    </message>
    <message>
        <source>Claimed candy</source>
        <translation>領取的糖果</translation>
    </message>
    <message>
        <source>Locked: %1</source>
        <translation>已鎖定：%1</translation>
    </message>
    <message>
        <source>To be sent to</source>
        <translation>待付款</translation>
    </message>
    <message>
        <source>Will be sent %1</source>
        <translation>將%1傳送</translation>
    </message>
</context>
<context>
    <name>TypedNumber</name>
    <message>
        <source>Enter a whole number from %1 to %2.</source>
        <translation>請輸入 %1 到 %2 之間的整數。</translation>
    </message>
    <message>
        <source>Enter an amount from %1 to %2: only digits and a point, at most %3 decimals.</source>
        <translation>請輸入 %1 到 %2 之間的金額：只用數字和一個小數點，最多 %3 位小數。</translation>
    </message>
</context>
<context>
    <name>UmbrixConfig</name>
    <message>
        <source>Configure Mixwell</source>
        <translation>設定混維</translation>
    </message>
    <message>
        <source>Please select a privacy level.</source>
        <translation>請選擇隱私等級。</translation>
    </message>
    <message>
        <source>Basic Privacy</source>
        <translation>基本隱私</translation>
    </message>
    <message>
        <source>Use 2 separate masternodes to mix funds up to 1000 KOVA</source>
        <translation>使用 2 個不同的主節點，混合最多 1000 KOVA</translation>
    </message>
    <message>
        <source>This option is the quickest and will cost about ~0.025 KOVA to anonymize 1000 KOVA</source>
        <translation>此選項最快，匿名 1000 KOVA 約需 0.025 KOVA</translation>
    </message>
    <message>
        <source>Mixwell was successfully set to basic (%1 and 2 rounds). You can change this at any time by opening Kova&apos;s configuration screen.</source>
        <translation>混維已設為基本等級 (%1，2 輪)。您可以隨時在 Kova 的選項中變更。</translation>
    </message>
    <message>
        <source>High Privacy</source>
        <translation>高度隱私</translation>
    </message>
    <message>
        <source>Use 8 separate masternodes to mix funds up to 1000 KOVA</source>
        <translation>使用 8 個不同的主節點，混合最多 1000 KOVA</translation>
    </message>
    <message>
        <source>This option is moderately fast and will cost about 0.05 KOVA to anonymize 1000 KOVA</source>
        <translation>此選項速度適中，匿名 1000 KOVA 約需 0.05 KOVA</translation>
    </message>
    <message>
        <source>Mixwell was successfully set to high (%1 and 8 rounds). You can change this at any time by opening Kova&apos;s configuration screen.</source>
        <translation>混維已設為高等級 (%1，8 輪)。您可以隨時在 Kova 的選項中變更。</translation>
    </message>
    <message>
        <source>Maximum Privacy</source>
        <translation>最高隱私</translation>
    </message>
    <message>
        <source>Use 16 separate masternodes</source>
        <translation>使用 16 個不同的主節點</translation>
    </message>
    <message>
        <source>This is the slowest and most secure option. Using maximum anonymity will cost</source>
        <translation>此選項最慢也最安全。最高等級的匿名費用為</translation>
    </message>
    <message>
        <source>0.1 KOVA per 1000 KOVA you anonymize.</source>
        <translation>每匿名 1000 KOVA 需 0.1 KOVA。</translation>
    </message>
    <message>
        <source>Mixwell was successfully set to maximum (%1 and 16 rounds). You can change this at any time by opening Kova&apos;s configuration screen.</source>
        <translation>混維已設為最高等級 (%1，16 輪)。您可以隨時在 Kova 的選項中變更。</translation>
    </message>
    <message>
        <source>Mixwell Configuration</source>
        <translation>混維設定</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>確定</translation>
    </message>
</context>
<context>
    <name>UnitDisplayStatusBarControl</name>
    <message>
        <source>Unit to show amounts in. Click to select another unit.</source>
        <translation>金額的顯示單位。按一下可選擇其他單位。</translation>
    </message>
</context>
<context>
    <name>WalletModel</name>
    <message>
        <source>Quicklock doesn&apos;t support sending high values of transaction inputs yet. Values of transaction inputs are currently limited to %1 KOVA.</source>
        <translation>閃鎖暫不支援輸入金額過高的交易。交易的輸入金額目前限制為 %1 KOVA。</translation>
    </message>
    <message>
        <source>Used way too many inputs (&gt;%1) for this Quicklock transaction, fees could be huge.</source>
        <translation>這筆閃鎖交易使用的輸入過多 (&gt;%1)，手續費可能很高。</translation>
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
        <translation>註冊</translation>
    </message>
    <message>
        <source>Regist Record</source>
        <translation>註冊紀錄</translation>
    </message>
    <message>
        <source>Distribute</source>
        <translation>發行</translation>
    </message>
    <message>
        <source>Distribute Record</source>
        <translation>發行紀錄</translation>
    </message>
    <message>
        <source>  &amp;Overview</source>
        <translation>  總覽(&amp;O)</translation>
    </message>
    <message>
        <source>Show general overview of wallet</source>
        <translation>顯示錢包總覽</translation>
    </message>
    <message>
        <source>  &amp;Send</source>
        <translation>  傳送(&amp;S)</translation>
    </message>
    <message>
        <source>Send coins to a Kova address</source>
        <translation>向 Kova 位址付款</translation>
    </message>
    <message>
        <source>  &amp;Receive</source>
        <translation>  接收(&amp;R)</translation>
    </message>
    <message>
        <source>Request payments (generates QR codes and kova: URIs)</source>
        <translation>請求付款 (產生 QR 碼和 kova: 連結)</translation>
    </message>
    <message>
        <source>  &amp;Transactions</source>
        <translation>  交易紀錄(&amp;T)</translation>
    </message>
    <message>
        <source>Browse transaction history</source>
        <translation>檢視交易紀錄</translation>
    </message>
    <message>
        <source>  &amp;Locked</source>
        <translation>  鎖定紀錄(&amp;L)</translation>
    </message>
    <message>
        <source>Browse locked transaction history</source>
        <translation>檢視鎖定交易紀錄</translation>
    </message>
    <message>
        <source>  A&amp;pplications</source>
        <translation>  應用程式(&amp;P)</translation>
    </message>
    <message>
        <source>Browse applications regist</source>
        <translation>檢視應用程式註冊</translation>
    </message>
    <message>
        <source>  &amp;Assets</source>
        <translation>  資產(&amp;A)</translation>
    </message>
    <message>
        <source>Browse Assets distribution</source>
        <translation>檢視資產發行</translation>
    </message>
    <message>
        <source>  &amp;Candy</source>
        <translation>  糖果(&amp;C)</translation>
    </message>
    <message>
        <source>Browse Candy</source>
        <translation>檢視糖果</translation>
    </message>
    <message>
        <source>  &amp;Masternodes</source>
        <translation>  主節點(&amp;M)</translation>
    </message>
    <message>
        <source>Browse masternodes</source>
        <translation>檢視主節點</translation>
    </message>
    <message>
        <source>Only display %1 recent record</source>
        <translation>僅顯示最近 %1 筆紀錄</translation>
    </message>
    <message>
        <source>Selected amount:</source>
        <translation>所選金額：</translation>
    </message>
    <message>
        <source>&amp;Export</source>
        <translation>匯出(&amp;E)</translation>
    </message>
    <message>
        <source>Export the data in the current tab to a file</source>
        <translation>將目前分頁的資料匯出到檔案</translation>
    </message>
    <message>
        <source>Backup Wallet</source>
        <translation>備份錢包</translation>
    </message>
    <message>
        <source>Wallet Data (*.dat)</source>
        <translation>錢包資料 (*.dat)</translation>
    </message>
    <message>
        <source>Backup Successful</source>
        <translation>備份成功</translation>
    </message>
    <message>
        <source>The wallet data was successfully saved to %1.</source>
        <translation>錢包資料已儲存到 %1。</translation>
    </message>
    <message>
        <source>Backup Failed</source>
        <translation>備份失敗</translation>
    </message>
    <message>
        <source>There was an error trying to save the wallet data to %1.</source>
        <translation>將錢包資料儲存到 %1 時發生錯誤。</translation>
    </message>
    <message>
        <source>To restore it, end Kova Core, move %1 to another folder and copy the backup to its place.</source>
        <translation>要還原它，請結束 Kova Core，將 %1 移到其他資料夾，再把備份複製到它原來的位置。</translation>
    </message>
</context>
<context>
    <name>kova-core</name>
    <message>
        <source>Loading addresses...</source>
        <translation>正在載入位址...</translation>
    </message>
    <message>
        <source>Loading banlist...</source>
        <translation>正在載入封鎖清單...</translation>
    </message>
    <message>
        <source>Unable to bind to %s on this computer. Kova Core is probably already running.</source>
        <translation>無法在本機繫結 %s。Kova Core 可能已在執行。</translation>
    </message>
    <message>
        <source>Unable to bind to %s on this computer (bind returned error %s)</source>
        <translation>無法在本機繫結 %s (繫結傳回錯誤 %s)</translation>
    </message>
    <message>
        <source>Error: Listening for incoming connections failed (listen returned error %s)</source>
        <translation>錯誤：監聽傳入連線失敗 (監聽傳回錯誤 %s)</translation>
    </message>
    <message>
        <source>Chain selection options:</source>
        <translation>區塊鏈選擇選項：</translation>
    </message>
    <message>
        <source>Use the test chain</source>
        <translation>使用測試鏈</translation>
    </message>
    <message>
        <source>Line: %d</source>
        <translation>行：%d</translation>
    </message>
    <message>
        <source>Failed to parse host:port string</source>
        <translation>無法解析 host:port 字串</translation>
    </message>
    <message>
        <source>Invalid port detected in masternode.conf</source>
        <translation>masternode.conf 中有無效的連接埠</translation>
    </message>
    <message>
        <source>Port: %d</source>
        <translation>連接埠：%d</translation>
    </message>
    <message>
        <source>(must be %d for mainnet)</source>
        <translation>(主網必須是 %d)</translation>
    </message>
    <message>
        <source>(%d could be used only on mainnet)</source>
        <translation>(%d 只能用於主網)</translation>
    </message>
    <message>
        <source>Could not parse masternode.conf</source>
        <translation>無法解析 masternode.conf</translation>
    </message>
    <message>
        <source>%s - %d confirmations</source>
        <translation>%s - %d 個確認</translation>
    </message>
    <message>
        <source>Synchronization failed</source>
        <translation>同步失敗</translation>
    </message>
    <message>
        <source>Synchroning blockchain...</source>
        <translation>正在同步區塊鏈...</translation>
    </message>
    <message>
        <source>Synchronization pending...</source>
        <translation>等待同步...</translation>
    </message>
    <message>
        <source>Synchronizing masternodes...</source>
        <translation>正在同步主節點...</translation>
    </message>
    <message>
        <source>Synchronizing masternode payments...</source>
        <translation>正在同步主節點付款...</translation>
    </message>
    <message>
        <source>Synchronizing governance objects...</source>
        <translation>正在同步治理物件...</translation>
    </message>
    <message>
        <source>Synchronization finished</source>
        <translation>同步完成</translation>
    </message>
    <message>
        <source>Can&apos;t mix while sync in progress.</source>
        <translation>同步期間無法混幣。</translation>
    </message>
    <message>
        <source>Lock is already in place.</source>
        <translation>已經鎖定。</translation>
    </message>
    <message>
        <source>Mixing in progress...</source>
        <translation>正在混幣...</translation>
    </message>
    <message>
        <source>Wallet is locked.</source>
        <translation>錢包已鎖定。</translation>
    </message>
    <message>
        <source>No compatible Masternode found.</source>
        <translation>找不到相容的主節點。</translation>
    </message>
    <message>
        <source>ERROR! Failed to create automatic backup</source>
        <translation>錯誤！無法建立自動備份</translation>
    </message>
    <message>
        <source>see debug.log for details.</source>
        <translation>詳情請見 debug.log。</translation>
    </message>
    <message>
        <source>WARNING! Failed to replenish keypool, please unlock your wallet to do so.</source>
        <translation>警告！無法補充金鑰池，請解鎖錢包以便補充。</translation>
    </message>
    <message>
        <source>Automatic backups disabled</source>
        <translation>自動備份已停用</translation>
    </message>
    <message>
        <source>no mixing available.</source>
        <translation>無法混幣。</translation>
    </message>
    <message>
        <source>Very low number of keys left: %d</source>
        <translation>剩餘的金鑰很少：%d</translation>
    </message>
    <message>
        <source>Last successful Mixwell action was too recent.</source>
        <translation>距上次成功的混維操作時間太短。</translation>
    </message>
    <message>
        <source>No Masternodes detected.</source>
        <translation>未偵測到主節點。</translation>
    </message>
    <message>
        <source>Not enough funds to anonymize.</source>
        <translation>沒有足夠的資金可供匿名。</translation>
    </message>
    <message>
        <source>Found unconfirmed denominated outputs, will wait till they confirm to continue.</source>
        <translation>發現未確認的面額輸出，待其確認後繼續。</translation>
    </message>
    <message>
        <source>Masternode:</source>
        <translation>主節點：</translation>
    </message>
    <message>
        <source>Session timed out.</source>
        <translation>工作階段逾時。</translation>
    </message>
    <message>
        <source>Keypool ran out, please call keypoolrefill first</source>
        <translation>金鑰池已用完，請先呼叫 keypoolrefill</translation>
    </message>
    <message>
        <source>Too many %f denominations, removing.</source>
        <translation>面額 %f 過多，將其排除。</translation>
    </message>
    <message>
        <source>Error connecting to Masternode.</source>
        <translation>連線到主節點時發生錯誤。</translation>
    </message>
    <message>
        <source>Can&apos;t mix: no compatible inputs found!</source>
        <translation>無法混幣：找不到相容的輸入！</translation>
    </message>
    <message>
        <source>Can&apos;t find random Masternode.</source>
        <translation>找不到隨機的主節點。</translation>
    </message>
    <message>
        <source>Mixwell is idle.</source>
        <translation>混維閒置中。</translation>
    </message>
    <message>
        <source>Submitted to masternode, waiting in queue %s</source>
        <translation>已提交給主節點，正在排隊 %s</translation>
    </message>
    <message>
        <source>Mixwell request complete:</source>
        <translation>混維請求已完成：</translation>
    </message>
    <message>
        <source>Your transaction was accepted into the pool!</source>
        <translation>您的交易已被混幣池接受！</translation>
    </message>
    <message>
        <source>Submitted following entries to masternode: %u / %d</source>
        <translation>已向主節點提交的項目：%u / %d</translation>
    </message>
    <message>
        <source>Submitted to masternode, waiting for more entries ( %u / %d ) %s</source>
        <translation>已提交給主節點，等待更多項目 ( %u / %d ) %s</translation>
    </message>
    <message>
        <source>Found enough users, signing ...</source>
        <translation>已有足夠的使用者，正在簽署 ...</translation>
    </message>
    <message>
        <source>Found enough users, signing ( waiting %s )</source>
        <translation>已有足夠的使用者，正在簽署 ( 等待 %s )</translation>
    </message>
    <message>
        <source>Mixwell request incomplete:</source>
        <translation>混維請求未完成：</translation>
    </message>
    <message>
        <source>Will retry...</source>
        <translation>將重試...</translation>
    </message>
    <message>
        <source>Unknown state: id = %u</source>
        <translation>未知狀態：id = %u</translation>
    </message>
    <message>
        <source>Please check that your computer&apos;s date and time are correct! If your clock is wrong Kova Core will not work properly.</source>
        <translation>請檢查電腦的日期和時間是否正確！時鐘有誤時 Kova Core 無法正常工作。</translation>
    </message>
    <message>
        <source>Masternode cache is empty, skipping payments and governance cache...</source>
        <translation>主節點快取為空，跳過付款和治理快取...</translation>
    </message>
    <message>
        <source>Loading masternode payment cache...</source>
        <translation>正在載入主節點付款快取...</translation>
    </message>
    <message>
        <source>Failed to load masternode payments cache from</source>
        <translation>無法載入主節點付款快取：</translation>
    </message>
    <message>
        <source>Loading governance cache...</source>
        <translation>正在載入治理快取...</translation>
    </message>
    <message>
        <source>Failed to load governance cache from</source>
        <translation>無法載入治理快取：</translation>
    </message>
    <message>
        <source>Loading masternode cache...</source>
        <translation>正在載入主節點快取...</translation>
    </message>
    <message>
        <source>Failed to load masternode cache from</source>
        <translation>無法載入主節點快取：</translation>
    </message>
    <message>
        <source>Loading fulfilled requests cache...</source>
        <translation>正在載入已完成請求的快取...</translation>
    </message>
    <message>
        <source>Failed to load fulfilled requests cache from</source>
        <translation>無法載入已完成請求的快取：</translation>
    </message>
    <message>
        <source>Error loading block database</source>
        <translation>載入區塊資料庫時發生錯誤</translation>
    </message>
    <message>
        <source>Error initializing block database</source>
        <translation>初始化區塊資料庫時發生錯誤</translation>
    </message>
    <message>
        <source>You need to rebuild the database using -reindex-chainstate to change -txindex</source>
        <translation>要變更 -txindex，需要用 -reindex-chainstate 重建資料庫</translation>
    </message>
    <message>
        <source>You need to rebuild the database using -reindex to go back to unpruned mode.  This will redownload the entire blockchain</source>
        <translation>要回到不修剪模式，需要用 -reindex 重建資料庫。這將重新下載整個區塊鏈</translation>
    </message>
    <message>
        <source>Verifying blocks...</source>
        <translation>正在驗證區塊...</translation>
    </message>
    <message>
        <source>Corrupted block database detected</source>
        <translation>偵測到區塊資料庫已損毀</translation>
    </message>
    <message>
        <source>Loading block index...</source>
        <translation>正在載入區塊索引...</translation>
    </message>
    <message>
        <source>Incorrect or no genesis block found. Wrong datadir for network?</source>
        <translation>創世區塊不正確或不存在。資料目錄是否屬於其他網路？</translation>
    </message>
    <message>
        <source>Error opening block database</source>
        <translation>開啟區塊資料庫時發生錯誤</translation>
    </message>
    <message>
        <source>Do you want to rebuild the block database now?</source>
        <translation>要現在重建區塊資料庫嗎？</translation>
    </message>
    <message>
        <source>Error reading from database, shutting down.</source>
        <translation>讀取資料庫時發生錯誤，即將關閉。</translation>
    </message>
    <message>
        <source>Specified data directory &quot;%s&quot; does not exist.</source>
        <translation>指定的資料目錄「%s」不存在。</translation>
    </message>
    <message>
        <source>Cannot parse configuration file: %s. Only use key=value syntax.</source>
        <translation>無法解析設定檔：%s。請只使用 key=value 語法。</translation>
    </message>
    <message>
        <source>Done loading</source>
        <translation>載入完成</translation>
    </message>
    <message>
        <source>masternodeaddr option is deprecated. Please use masternode.conf to manage your remote masternodes.</source>
        <translation>masternodeaddr 選項已棄用。請使用 masternode.conf 管理遠端主節點。</translation>
    </message>
    <message>
        <source>You must specify a masternodeprivkey in the configuration. Please see documentation for help.</source>
        <translation>必須在設定中指定 masternodeprivkey，請參閱文件。</translation>
    </message>
    <message>
        <source>Invalid masternodeprivkey. Please see documenation.</source>
        <translation>無效的 masternodeprivkey，請參閱文件。</translation>
    </message>
    <message>
        <source>Invalid output index in masternode.conf: %s</source>
        <translation>masternode.conf 中的輸出索引無效：%s</translation>
    </message>
    <message>
        <source>User Agent comment (%s) contains unsafe characters.</source>
        <translation>使用者代理註解 (%s) 含有不安全的字元。</translation>
    </message>
    <message>
        <source>Total length of network version string (%i) exceeds maximum length (%i). Reduce the number or size of uacomments.</source>
        <translation>網路版本字串的總長度 (%i) 超過了最大長度 (%i)。請減少 uacomment 的數量或長度。</translation>
    </message>
    <message>
        <source>Unknown network specified in -onlynet: &apos;%s&apos;</source>
        <translation>-onlynet 指定了未知的網路：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Invalid netmask specified in -whitelist: &apos;%s&apos;</source>
        <translation>-whitelist 指定了無效的子網路遮罩：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Invalid -proxy address: &apos;%s&apos;</source>
        <translation>無效的 -proxy 位址：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Invalid -onion address: &apos;%s&apos;</source>
        <translation>無效的 -onion 位址：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Cannot resolve -bind address: &apos;%s&apos;</source>
        <translation>無法解析 -bind 位址：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Cannot resolve -whitebind address: &apos;%s&apos;</source>
        <translation>無法解析 -whitebind 位址：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Need to specify a port with -whitebind: &apos;%s&apos;</source>
        <translation>-whitebind 需要指定連接埠：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Failed to listen on any port. Use -listen=0 if you want this.</source>
        <translation>無法監聽任何連接埠。如果這是您的本意，請使用 -listen=0。</translation>
    </message>
    <message>
        <source>Cannot resolve -externalip address: &apos;%s&apos;</source>
        <translation>無法解析 -externalip 位址：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Options:</source>
        <translation>選項：</translation>
    </message>
    <message>
        <source>Print this help</source>
        <translation>顯示此說明</translation>
    </message>
    <message>
        <source>Print the version and exit</source>
        <translation>顯示版本並結束</translation>
    </message>
    <message>
        <source>Receive and display P2P network alerts (default: %u)</source>
        <translation>接收並顯示網路警報 (預設：%u)</translation>
    </message>
    <message>
        <source>Execute command when a relevant alert is received or we see a really long fork (%%s in cmd is replaced by message)</source>
        <translation>收到相關警報或發現很長的分叉時執行此命令 (命令中的 %%s 會被替換為訊息)</translation>
    </message>
    <message>
        <source>Run this command when the best block changes (%%s in cmd is replaced by block hash)</source>
        <translation>最佳區塊變化時執行此命令 (命令中的 %%s 會被替換為區塊雜湊)</translation>
    </message>
    <message>
        <source>Blocks-only mode (default: %u)</source>
        <translation>僅區塊模式 (預設：%u)</translation>
    </message>
    <message>
        <source>Assume that this block and its ancestors are valid and possibly skip their script checks (0 to verify all, default: %s, testnet: %s)</source>
        <translation>假定此區塊及其之前的區塊有效，並可能跳過其指令碼檢查 (0 表示全部驗證，預設：%s，測試網：%s)</translation>
    </message>
    <message>
        <source>Configuration file (default: %s)</source>
        <translation>設定檔 (預設：%s)</translation>
    </message>
    <message>
        <source>Run in the background as a daemon and accept commands</source>
        <translation>作為常駐程式在背景執行並接受命令</translation>
    </message>
    <message>
        <source>Data directory</source>
        <translation>資料目錄</translation>
    </message>
    <message>
        <source>Database cache in megabytes (%d to %d, default: %d)</source>
        <translation>資料庫快取的 MB 數 (%d 至 %d，預設：%d)</translation>
    </message>
    <message>
        <source>Import blocks from an external block file at start-up</source>
        <translation>啟動時從外部區塊檔案匯入區塊</translation>
    </message>
    <message>
        <source>Keep at most n unconnectable transactions in memory (default: %u)</source>
        <translation>記憶體中最多保留 n 筆無法銜接的交易 (預設：%u)</translation>
    </message>
    <message>
        <source>Keep the memory pool below n megabytes (default: %u)</source>
        <translation>使記憶池小於 n MB (預設：%u)</translation>
    </message>
    <message>
        <source>Keep no transaction in the memory pool longer than n hours (default: %u)</source>
        <translation>交易在記憶池中最多保留 n 小時 (預設：%u)</translation>
    </message>
    <message>
        <source>Number of script verification threads (%u to %d, 0 = auto, &lt;0 = leave that many cores free, default: %d)</source>
        <translation>指令碼驗證執行緒數 (%u 至 %d，0 = 自動，&lt;0 = 保留這麼多閒置核心，預設：%d)</translation>
    </message>
    <message>
        <source>Pid file (default: %s)</source>
        <translation>Pid 檔案 (預設：%s)</translation>
    </message>
    <message>
        <source>Prune old blocks. This mode is incompatible with -txindex and -rescan. (default: 0 = disable pruning blocks, &gt;%u = target size in MiB to use for block files)</source>
        <translation>修剪舊區塊。此模式與 -txindex 和 -rescan 不相容。(預設：0 = 不修剪，&gt;%u = 區塊檔案的目標大小，單位 MiB)</translation>
    </message>
    <message>
        <source>Rebuild the chain state from the indexed blocks</source>
        <translation>根據已索引的區塊重建鏈狀態</translation>
    </message>
    <message>
        <source>Rebuild the chain state and the block index from the block files</source>
        <translation>根據區塊檔案重建鏈狀態和區塊索引</translation>
    </message>
    <message>
        <source>Create files with the system default permissions instead of umask 077 (only effective with disabled wallet functionality)</source>
        <translation>以系統預設權限而非 umask 077 建立檔案 (僅在停用錢包功能時有效)</translation>
    </message>
    <message>
        <source>Keep a full transaction index, used by getrawtransaction (default: %u)</source>
        <translation>維護完整的交易索引，供 getrawtransaction 使用 (預設：%u)</translation>
    </message>
    <message>
        <source>Keep a full address index: balance, transaction ids and unspent outputs of each address (default: %u)</source>
        <translation>維護完整的位址索引：每個位址的餘額、交易 ID 和未花費的輸出 (預設：%u)</translation>
    </message>
    <message>
        <source>Keep an index of block hashes by timestamp (default: %u)</source>
        <translation>維護按時間戳排列的區塊雜湊索引 (預設：%u)</translation>
    </message>
    <message>
        <source>Keep an index of the transaction and input that spend each output (default: %u)</source>
        <translation>維護花費每個輸出的交易和輸入的索引 (預設：%u)</translation>
    </message>
    <message>
        <source>Connection options:</source>
        <translation>連線選項：</translation>
    </message>
    <message>
        <source>Add a node to connect to and keep the connection open</source>
        <translation>新增要連線的節點並保持連線</translation>
    </message>
    <message>
        <source>Threshold for disconnecting misbehaving peers (default: %u)</source>
        <translation>中斷節點連線的違規分數 (預設：%u)</translation>
    </message>
    <message>
        <source>Seconds during which a misbehaving peer may not reconnect (default: %u)</source>
        <translation>違規節點不得重新連線的秒數 (預設：%u)</translation>
    </message>
    <message>
        <source>Bind to this address and always listen on it. Use [host]:port notation for IPv6</source>
        <translation>繫結並始終監聽此位址。IPv6 請使用 [host]:port 的寫法</translation>
    </message>
    <message>
        <source>Connect only to the given node(s)</source>
        <translation>只連線到指定的節點</translation>
    </message>
    <message>
        <source>Discover own IP addresses (default: 1 when listening and no -externalip or -proxy)</source>
        <translation>發現自己的 IP 位址 (預設：監聽且沒有 -externalip 或 -proxy 時為 1)</translation>
    </message>
    <message>
        <source>Allow DNS lookups for -addnode, -seednode and -connect</source>
        <translation>允許 -addnode、-seednode 和 -connect 使用 DNS 查詢</translation>
    </message>
    <message>
        <source>(default: %u)</source>
        <translation>(預設：%u)</translation>
    </message>
    <message>
        <source>Ask the DNS seeds for peer addresses when low on addresses (default: 1 unless -connect)</source>
        <translation>位址不足時向 DNS 種子查詢節點位址 (預設：沒有 -connect 時為 1)</translation>
    </message>
    <message>
        <source>Own public address</source>
        <translation>自己的公開 IP 位址</translation>
    </message>
    <message>
        <source>Always ask the DNS seeds for peer addresses (default: %u)</source>
        <translation>始終向 DNS 種子查詢節點位址 (預設：%u)</translation>
    </message>
    <message>
        <source>Accept connections from outside (default: 1 if no -proxy or -connect)</source>
        <translation>接受來自外部的連線 (預設：沒有 -proxy 或 -connect 時為 1)</translation>
    </message>
    <message>
        <source>Create a Tor hidden service automatically (default: %d)</source>
        <translation>自動建立 Tor 隱藏服務 (預設：%d)</translation>
    </message>
    <message>
        <source>Keep at most n peer connections (temporary service connections excluded) (default: %u)</source>
        <translation>最多保持 n 個節點連線 (不含臨時的服務連線) (預設：%u)</translation>
    </message>
    <message>
        <source>Receive buffer of each connection, &lt;n&gt;*1000 bytes (default: %u)</source>
        <translation>每個連線的接收緩衝區，&lt;n&gt;*1000 位元組 (預設：%u)</translation>
    </message>
    <message>
        <source>Send buffer of each connection, &lt;n&gt;*1000 bytes (default: %u)</source>
        <translation>每個連線的傳送緩衝區，&lt;n&gt;*1000 位元組 (預設：%u)</translation>
    </message>
    <message>
        <source>Separate SOCKS5 proxy for peers behind Tor hidden services (default: %s)</source>
        <translation>用於 Tor 隱藏服務節點的單獨 SOCKS5 代理伺服器 (預設：%s)</translation>
    </message>
    <message>
        <source>Only connect to nodes in this network (ipv4, ipv6 or onion)</source>
        <translation>只連線到此網路中的節點 (ipv4、ipv6 或 onion)</translation>
    </message>
    <message>
        <source>Relay non-P2SH multisig (default: %u)</source>
        <translation>轉送非 P2SH 的多重簽章交易 (預設：%u)</translation>
    </message>
    <message>
        <source>Serve blocks and transactions filtered by bloom filters (default: %u)</source>
        <translation>提供經布隆過濾器篩選的區塊和交易 (預設：%u)</translation>
    </message>
    <message>
        <source>Listen for connections on this port (default: %u or testnet: %u)</source>
        <translation>在此連接埠監聽連線 (預設：%u，測試網：%u)</translation>
    </message>
    <message>
        <source>Connect through this SOCKS5 proxy</source>
        <translation>透過此 SOCKS5 代理伺服器連線</translation>
    </message>
    <message>
        <source>Use random credentials for every proxy connection, which isolates Tor streams (default: %u)</source>
        <translation>每個代理連線都使用隨機憑證，以隔離 Tor 資料流 (預設：%u)</translation>
    </message>
    <message>
        <source>Connect to this node to fetch peer addresses, then disconnect</source>
        <translation>連線到此節點取得節點位址，然後中斷連線</translation>
    </message>
    <message>
        <source>Connection timeout in milliseconds (minimum: 1, default: %d)</source>
        <translation>連線逾時的毫秒數 (最小：1，預設：%d)</translation>
    </message>
    <message>
        <source>Password of the Tor control port (default: empty)</source>
        <translation>Tor 控制連接埠的密碼 (預設：空)</translation>
    </message>
    <message>
        <source>Map the listening port by UPnP (default: %u)</source>
        <translation>透過 UPnP 對應監聽連接埠 (預設：%u)</translation>
    </message>
    <message>
        <source>Bind to this address and whitelist the peers that connect to it. Use [host]:port notation for IPv6</source>
        <translation>繫結此位址，並將連線到它的節點列入白名單。IPv6 請使用 [host]:port 的寫法</translation>
    </message>
    <message>
        <source>Whitelist the peers of this netmask or IP address. Can be given several times.</source>
        <translation>將此子網路或 IP 位址的節點列入白名單。可多次指定。</translation>
    </message>
    <message>
        <source>Whitelisted peers are never banned for misbehaviour, and their transactions are always relayed</source>
        <translation>白名單節點不會因違規被封鎖，其交易總會被轉送</translation>
    </message>
    <message>
        <source>Accept relayed transactions from whitelisted peers even when not relaying transactions (default: %d)</source>
        <translation>即使不轉送交易，也接受白名單節點轉送來的交易 (預設：%d)</translation>
    </message>
    <message>
        <source>Relay the transactions of whitelisted peers even when they break the local relay policy (default: %d)</source>
        <translation>即使違反本地轉送策略，也轉送白名單節點的交易 (預設：%d)</translation>
    </message>
    <message>
        <source>Keep outbound traffic below this target (in MiB per 24h), 0 = no limit (default: %d)</source>
        <translation>使傳出流量低於此目標 (每 24 小時的 MiB 數)，0 = 不限 (預設：%d)</translation>
    </message>
    <message>
        <source>Wallet options:</source>
        <translation>錢包選項：</translation>
    </message>
    <message>
        <source>Do not load the wallet; wallet RPC calls are disabled</source>
        <translation>不載入錢包，並停用錢包的 RPC 呼叫</translation>
    </message>
    <message>
        <source>Key pool size (default: %u)</source>
        <translation>金鑰池大小 (預設：%u)</translation>
    </message>
    <message>
        <source>Fee rate (in %s/KB) used when the fee estimation lacks data, and the most that is proposed while blocks have room (default: %s)</source>
        <translation>手續費估算缺少資料時使用的費率 (單位 %s/KB)，也是區塊有空位時建議的最高費率 (預設：%s)</translation>
    </message>
    <message>
        <source>Fee rates (in %s/KB) below this count as zero fee when creating transactions (default: %s)</source>
        <translation>建立交易時，低於此值的費率 (單位 %s/KB) 視為零手續費 (預設：%s)</translation>
    </message>
    <message>
        <source>Fee rate (in %s/KB) added to sent transactions (default: %s)</source>
        <translation>所傳送交易的費率 (單位 %s/KB) (預設：%s)</translation>
    </message>
    <message>
        <source>Rescan the block chain for missing wallet transactions at start-up</source>
        <translation>啟動時重新掃描區塊鏈，尋找遺漏的錢包交易</translation>
    </message>
    <message>
        <source>Try to recover the private keys from a corrupt wallet.dat at start-up</source>
        <translation>啟動時嘗試從損毀的 wallet.dat 中恢復私鑰</translation>
    </message>
    <message>
        <source>Send transactions without a fee when possible (default: %u)</source>
        <translation>盡可能以零手續費傳送交易 (預設：%u)</translation>
    </message>
    <message>
        <source>Spend unconfirmed change (default: %u)</source>
        <translation>花費未確認的找零 (預設：%u)</translation>
    </message>
    <message>
        <source>When paytxfee is not set, pay enough fee to begin confirmation within n blocks on average (default: %u)</source>
        <translation>未設定 paytxfee 時，支付足夠的手續費，使交易平均在 n 個區塊內開始確認 (預設：%u)</translation>
    </message>
    <message>
        <source>Maximum total fee (in %s) of one wallet transaction (default: %s)</source>
        <translation>單筆錢包交易的最高手續費總額 (單位 %s) (預設：%s)</translation>
    </message>
    <message>
        <source>Use hierarchical deterministic keys after BIP39/BIP44. Only has effect during wallet creation/first start</source>
        <translation>使用 BIP39/BIP44 分層確定性金鑰。僅在建立錢包/首次啟動時有效</translation>
    </message>
    <message>
        <source>BIP39 mnemonic for the HD wallet. Only has effect during wallet creation/first start (default: randomly generated)</source>
        <translation>HD 錢包的 BIP39 助記詞。僅在建立錢包/首次啟動時有效 (預設：隨機產生)</translation>
    </message>
    <message>
        <source>Passphrase of the mnemonic. Only has effect during wallet creation/first start (default: empty string)</source>
        <translation>助記詞的密碼。僅在建立錢包/首次啟動時有效 (預設：空字串)</translation>
    </message>
    <message>
        <source>Seed for the HD wallet (should be in hex). Only has effect during wallet creation/first start (default: randomly generated)</source>
        <translation>HD 錢包的種子 (十六進位)。僅在建立錢包/首次啟動時有效 (預設：隨機產生)</translation>
    </message>
    <message>
        <source>Upgrade the wallet to the latest format at start-up</source>
        <translation>啟動時將錢包升級到最新格式</translation>
    </message>
    <message>
        <source>Wallet file (within the data directory)</source>
        <translation>錢包檔案 (位於資料目錄中)</translation>
    </message>
    <message>
        <source>(default: %s)</source>
        <translation>(預設：%s)</translation>
    </message>
    <message>
        <source>The wallet broadcasts its transactions</source>
        <translation>錢包廣播自己的交易</translation>
    </message>
    <message>
        <source>Run this command when a wallet transaction changes (%%s in cmd is replaced by TxID)</source>
        <translation>錢包交易變化時執行此命令 (命令中的 %%s 會被替換為交易 ID)</translation>
    </message>
    <message>
        <source>Delete all wallet transactions and recover them through -rescan at start-up</source>
        <translation>啟動時刪除所有錢包交易，並透過 -rescan 恢復</translation>
    </message>
    <message>
        <source>(1 = keep tx meta data e.g. account owner and payment request information, 2 = drop tx meta data)</source>
        <translation>(1 = 保留帳戶擁有者、付款請求資訊等交易中繼資料，2 = 丟棄交易中繼資料)</translation>
    </message>
    <message>
        <source>Number of automatic wallet backups (default: %u)</source>
        <translation>錢包自動備份的數量 (預設：%u)</translation>
    </message>
    <message>
        <source>Full path of the directory for automatic wallet backups (must exist)</source>
        <translation>錢包自動備份目錄的完整路徑 (必須已存在)</translation>
    </message>
    <message>
        <source>Keep the passphrase in KeePass 2 through the KeePassHttp plugin (default: %u)</source>
        <translation>透過 KeePassHttp 外掛將密碼儲存在 KeePass 2 中 (預設：%u)</translation>
    </message>
    <message>
        <source>Port of KeePassHttp (default: %u)</source>
        <translation>KeePassHttp 的連接埠 (預設：%u)</translation>
    </message>
    <message>
        <source>KeePassHttp key for AES-encrypted communication with KeePass</source>
        <translation>與 KeePass 進行 AES 加密通訊的 KeePassHttp 金鑰</translation>
    </message>
    <message>
        <source>KeePassHttp id of the established association</source>
        <translation>已建立關聯的 KeePassHttp ID</translation>
    </message>
    <message>
        <source>Name from which the URL of the KeePass entry that holds the wallet passphrase is built</source>
        <translation>用於產生儲存錢包密碼的 KeePass 項目網址的名稱</translation>
    </message>
    <message>
        <source>Wallet window title</source>
        <translation>錢包視窗的標題</translation>
    </message>
    <message>
        <source>ZeroMQ notification options:</source>
        <translation>ZeroMQ 通知選項：</translation>
    </message>
    <message>
        <source>Enable publish hash block in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 發布區塊雜湊</translation>
    </message>
    <message>
        <source>Enable publish hash transaction in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 發布交易雜湊</translation>
    </message>
    <message>
        <source>Enable publish hash transaction (locked via Quicklock) in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 發布 (經閃鎖鎖定的) 交易雜湊</translation>
    </message>
    <message>
        <source>Enable publish raw block in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 發布原始區塊</translation>
    </message>
    <message>
        <source>Enable publish raw transaction in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 發布原始交易</translation>
    </message>
    <message>
        <source>Enable publish raw transaction (locked via Quicklock) in &lt;address&gt;</source>
        <translation>在 &lt;address&gt; 發布 (經閃鎖鎖定的) 原始交易</translation>
    </message>
    <message>
        <source>Debugging/Testing options:</source>
        <translation>除錯/測試選項：</translation>
    </message>
    <message>
        <source>Append a comment to the user agent string</source>
        <translation>在使用者代理字串後附加註解</translation>
    </message>
    <message>
        <source>Number of recent blocks verified at start-up (default: %u, 0 = all)</source>
        <translation>啟動時驗證的最近區塊數 (預設：%u，0 = 全部)</translation>
    </message>
    <message>
        <source>Thoroughness of that verification (0-4, default: %u)</source>
        <translation>該驗證的徹底程度 (0-4，預設：%u)</translation>
    </message>
    <message>
        <source>Output debugging information (default: %u, supplying &lt;category&gt; is optional)</source>
        <translation>輸出除錯資訊 (預設：%u，&lt;category&gt; 可省略)</translation>
    </message>
    <message>
        <source>If &lt;category&gt; is not supplied or if &lt;category&gt; = 1, output all debugging information.</source>
        <translation>如果省略 &lt;category&gt; 或 &lt;category&gt; = 1，則輸出所有除錯資訊。</translation>
    </message>
    <message>
        <source>&lt;category&gt; can be:</source>
        <translation>&lt;category&gt; 可以是：</translation>
    </message>
    <message>
        <source>Generate coins (default: %u)</source>
        <translation>挖礦 (預設：%u)</translation>
    </message>
    <message>
        <source>Number of mining threads (-1 = all cores, default: %d)</source>
        <translation>挖礦執行緒數 (-1 = 所有核心，預設：%d)</translation>
    </message>
    <message>
        <source>Show the debugging options, too (usage: --help -help-debug)</source>
        <translation>同時顯示除錯選項 (用法：--help -help-debug)</translation>
    </message>
    <message>
        <source>Include IP addresses in debug output (default: %u)</source>
        <translation>在除錯輸出中包含 IP 位址 (預設：%u)</translation>
    </message>
    <message>
        <source>Begin lines of debug output with a timestamp (default: %u)</source>
        <translation>在每行除錯輸出前加上時間戳 (預設：%u)</translation>
    </message>
    <message>
        <source>Fee rates (in %s/KB) below this count as zero fee for relaying, mining and transaction creation (default: %s)</source>
        <translation>轉送、挖礦和建立交易時，低於此值的費率 (單位 %s/KB) 視為零手續費 (預設：%s)</translation>
    </message>
    <message>
        <source>Send trace and debug output to the console instead of debug.log</source>
        <translation>將追蹤和除錯資訊輸出到主控台而非 debug.log</translation>
    </message>
    <message>
        <source>Send trace and debug output to debug.log (default: %u)</source>
        <translation>將追蹤和除錯資訊輸出到 debug.log (預設：%u)</translation>
    </message>
    <message>
        <source>Shrink debug.log at start-up (default: 1 when no -debug)</source>
        <translation>啟動時縮減 debug.log (預設：沒有 -debug 時為 1)</translation>
    </message>
    <message>
        <source>Disable all Kova specific functionality (Masternodes, Mixwell, Quicklock, Governance) (0-1, default: %u)</source>
        <translation>停用 Kova 的所有特有功能 (主節點、混維、閃鎖、治理) (0-1，預設：%u)</translation>
    </message>
    <message>
        <source>Masternode options:</source>
        <translation>主節點選項：</translation>
    </message>
    <message>
        <source>Enable the client to act as a masternode (0-1, default: %u)</source>
        <translation>讓用戶端作為主節點執行 (0-1，預設：%u)</translation>
    </message>
    <message>
        <source>Masternode configuration file (default: %s)</source>
        <translation>主節點設定檔 (預設：%s)</translation>
    </message>
    <message>
        <source>Lock masternodes from masternode configuration file (default: %u)</source>
        <translation>鎖定主節點設定檔中的主節點抵押金 (預設：%u)</translation>
    </message>
    <message>
        <source>The masternode private key</source>
        <translation>主節點的私鑰</translation>
    </message>
    <message>
        <source>Mixwell options:</source>
        <translation>混維選項：</translation>
    </message>
    <message>
        <source>Enable use of automated Mixwell for funds stored in this wallet (0-1, default: %u)</source>
        <translation>對此錢包中的資金自動使用混維 (0-1，預設：%u)</translation>
    </message>
    <message>
        <source>Enable multiple Mixwell mixing sessions per block, experimental (0-1, default: %u)</source>
        <translation>允許每個區塊內進行多次混維工作階段，實驗性功能 (0-1，預設：%u)</translation>
    </message>
    <message>
        <source>Use N separate masternodes for each denominated input to mix funds (2-16, default: %u)</source>
        <translation>每個面額輸入經過 N 個不同的主節點混合 (2-16，預設：%u)</translation>
    </message>
    <message>
        <source>Keep N KOVA anonymized (default: %u)</source>
        <translation>保持 N KOVA 匿名 (預設：%u)</translation>
    </message>
    <message>
        <source>Provide liquidity to Mixwell by infrequently mixing coins on a continual basis (0-100, default: %u, 1=very frequent, high fees, 100=very infrequent, low fees)</source>
        <translation>持續而不頻繁地混幣，為混維提供流動性 (0-100，預設：%u，1=非常頻繁、手續費高，100=很不頻繁、手續費低)</translation>
    </message>
    <message>
        <source>Quicklock options:</source>
        <translation>閃鎖選項：</translation>
    </message>
    <message>
        <source>Enable Quicklock, show confirmations for locked transactions (0-1, default: %u)</source>
        <translation>啟用閃鎖，顯示已鎖定交易的確認數 (0-1，預設：%u)</translation>
    </message>
    <message>
        <source>Show N confirmations for a successfully locked transaction (0-60, default: %u)</source>
        <translation>為成功鎖定的交易顯示 N 個確認 (0-60，預設：%u)</translation>
    </message>
    <message>
        <source>Run this command when a wallet transaction is locked by Quicklock (%%s in cmd is replaced by TxID)</source>
        <translation>錢包交易被閃鎖鎖定時執行此命令 (命令中的 %%s 會被替換為交易 ID)</translation>
    </message>
    <message>
        <source>Node relay options:</source>
        <translation>節點轉送選項：</translation>
    </message>
    <message>
        <source>Minimum bytes per signature operation in relayed and mined transactions (default: %u)</source>
        <translation>轉送和打包的交易中每個簽章運算的最少位元組數 (預設：%u)</translation>
    </message>
    <message>
        <source>Relay and mine data-carrier transactions (default: %u)</source>
        <translation>轉送並打包攜帶資料的交易 (預設：%u)</translation>
    </message>
    <message>
        <source>Maximum size of data in relayed and mined data-carrier transactions (default: %u)</source>
        <translation>轉送和打包的交易所攜帶資料的最大大小 (預設：%u)</translation>
    </message>
    <message>
        <source>Allow transactions in the memory pool to be replaced (default: %u)</source>
        <translation>允許替換記憶池中的交易 (預設：%u)</translation>
    </message>
    <message>
        <source>Block creation options:</source>
        <translation>區塊建立選項：</translation>
    </message>
    <message>
        <source>Minimum block size in bytes (default: %u)</source>
        <translation>區塊的最小位元組數 (預設：%u)</translation>
    </message>
    <message>
        <source>Maximum block size in bytes (default: %d)</source>
        <translation>區塊的最大位元組數 (預設：%d)</translation>
    </message>
    <message>
        <source>Maximum size of high-priority or low-fee transactions in bytes (default: %d)</source>
        <translation>高優先權或低手續費交易的最大位元組數 (預設：%d)</translation>
    </message>
    <message>
        <source>RPC server options:</source>
        <translation>RPC 伺服器選項：</translation>
    </message>
    <message>
        <source>Accept command-line and JSON-RPC commands</source>
        <translation>接受命令列和 JSON-RPC 命令</translation>
    </message>
    <message>
        <source>Accept public REST requests (default: %u)</source>
        <translation>接受公開的 REST 請求 (預設：%u)</translation>
    </message>
    <message>
        <source>Listen for JSON-RPC on this address. Use [host]:port notation for IPv6. Can be given several times (default: bind to all interfaces)</source>
        <translation>在此位址監聽 JSON-RPC。IPv6 請使用 [host]:port 的寫法。可多次指定 (預設：繫結所有介面)</translation>
    </message>
    <message>
        <source>Location of the auth cookie (default: data dir)</source>
        <translation>認證 cookie 的位置 (預設：資料目錄)</translation>
    </message>
    <message>
        <source>User name for JSON-RPC</source>
        <translation>JSON-RPC 的使用者名稱</translation>
    </message>
    <message>
        <source>Password for JSON-RPC</source>
        <translation>JSON-RPC 的密碼</translation>
    </message>
    <message>
        <source>User name and hashed password for JSON-RPC, &lt;USERNAME&gt;:&lt;SALT&gt;$&lt;HASH&gt;. Can be given several times</source>
        <translation>JSON-RPC 的使用者名稱和密碼雜湊，&lt;USERNAME&gt;:&lt;SALT&gt;$&lt;HASH&gt;。可多次指定</translation>
    </message>
    <message>
        <source>Listen for JSON-RPC on this port (default: %u or testnet: %u)</source>
        <translation>在此連接埠監聽 JSON-RPC (預設：%u，測試網：%u)</translation>
    </message>
    <message>
        <source>Allow JSON-RPC from this source: a single IP, a network/netmask or a network/CIDR. Can be given several times</source>
        <translation>允許來自此來源的 JSON-RPC：單個 IP、網路/子網路遮罩或網路/CIDR。可多次指定</translation>
    </message>
    <message>
        <source>Number of threads that serve RPC calls (default: %d)</source>
        <translation>處理 RPC 呼叫的執行緒數 (預設：%d)</translation>
    </message>
    <message>
        <source>Copyright (C) %i The Kova Core developers</source>
        <translation>版權所有 (C) %i Kova Core 開發者</translation>
    </message>
    <message>
        <source>This is experimental software.</source>
        <translation>這是實驗性的軟體。</translation>
    </message>
    <message>
        <source>Distributed under the MIT software license, see the accompanying file COPYING or &lt;https://opensource.org/licenses/MIT&gt;.</source>
        <translation>依據 MIT 軟體授權條款發布，詳見隨附的 COPYING 檔案或 &lt;https://opensource.org/licenses/MIT&gt;。</translation>
    </message>
    <message>
        <source>This program uses the OpenSSL toolkit &lt;https://www.openssl.org/&gt; with cryptographic software written by Eric Young, and UPnP software written by Thomas Bernard.</source>
        <translation>本程式使用了 OpenSSL 工具包 &lt;https://www.openssl.org/&gt;、Eric Young 編寫的加密軟體，以及 Thomas Bernard 編寫的 UPnP 軟體。</translation>
    </message>
    <message>
        <source>Unable to start HTTP server. See debug log for details.</source>
        <translation>無法啟動 HTTP 伺服器，詳情請見除錯記錄檔。</translation>
    </message>
    <message>
        <source>Pruning blockstore...</source>
        <translation>正在修剪區塊儲存...</translation>
    </message>
    <message>
        <source>Unable to sign spork message, wrong key?</source>
        <translation>無法簽署 spork 訊息，金鑰是否有誤？</translation>
    </message>
    <message>
        <source>Prune mode is incompatible with -txindex.</source>
        <translation>修剪模式與 -txindex 不相容。</translation>
    </message>
    <message>
        <source>Rescans are not possible in pruned mode. You will need to use -reindex which will download the whole blockchain again.</source>
        <translation>修剪模式下無法重新掃描。您需要使用 -reindex，這將重新下載整個區塊鏈。</translation>
    </message>
    <message>
        <source>Not enough file descriptors available.</source>
        <translation>可用的檔案描述元不足。</translation>
    </message>
    <message>
        <source>Reducing -maxconnections from %d to %d, because of system limitations.</source>
        <translation>由於系統限制，-maxconnections 已從 %d 降為 %d。</translation>
    </message>
    <message>
        <source>Unsupported argument -debugnet ignored, use -debug=net.</source>
        <translation>已忽略不支援的參數 -debugnet，請使用 -debug=net。</translation>
    </message>
    <message>
        <source>Unsupported argument -socks found. Setting SOCKS version isn&apos;t possible anymore, only SOCKS5 proxies are supported.</source>
        <translation>發現不支援的參數 -socks。已不能再設定 SOCKS 版本，只支援 SOCKS5 代理伺服器。</translation>
    </message>
    <message>
        <source>Unsupported argument -tor found, use -onion.</source>
        <translation>發現不支援的參數 -tor，請使用 -onion。</translation>
    </message>
    <message>
        <source>Unsupported argument -benchmark ignored, use -debug=bench.</source>
        <translation>已忽略不支援的參數 -benchmark，請使用 -debug=bench。</translation>
    </message>
    <message>
        <source>Unsupported argument -whitelistalwaysrelay ignored, use -whitelistrelay and/or -whitelistforcerelay.</source>
        <translation>已忽略不支援的參數 -whitelistalwaysrelay，請使用 -whitelistrelay 和/或 -whitelistforcerelay。</translation>
    </message>
    <message>
        <source>-maxmempool must be at least %d MB</source>
        <translation>-maxmempool 至少須為 %d MB</translation>
    </message>
    <message>
        <source>Prune cannot be configured with a negative value.</source>
        <translation>修剪不能設定為負值。</translation>
    </message>
    <message>
        <source>Prune configured below the minimum of %d MiB.  Please use a higher number.</source>
        <translation>修剪的設定低於最小值 %d MiB，請使用更大的數值。</translation>
    </message>
    <message>
        <source>Invalid amount for -minrelaytxfee=&lt;amount&gt;: &apos;%s&apos;</source>
        <translation>-minrelaytxfee=&lt;amount&gt; 的金額無效：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Invalid amount for -mintxfee=&lt;amount&gt;: &apos;%s&apos;</source>
        <translation>-mintxfee=&lt;amount&gt; 的金額無效：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>Invalid amount for -fallbackfee=&lt;amount&gt;: &apos;%s&apos;</source>
        <translation>-fallbackfee=&lt;amount&gt; 的金額無效：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>-fallbackfee is set very high! This is the transaction fee you may pay when fee estimates are not available.</source>
        <translation>-fallbackfee 設定得非常高！這是無法估算手續費時您可能支付的手續費。</translation>
    </message>
    <message>
        <source>Invalid amount for -paytxfee=&lt;amount&gt;: &apos;%s&apos;</source>
        <translation>-paytxfee=&lt;amount&gt; 的金額無效：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>-paytxfee is set very high! This is the transaction fee you will pay if you send a transaction.</source>
        <translation>-paytxfee 設定得非常高！這是您傳送交易時將支付的手續費。</translation>
    </message>
    <message>
        <source>Invalid amount for -paytxfee=&lt;amount&gt;: &apos;%s&apos; (must be at least %s)</source>
        <translation>-paytxfee=&lt;amount&gt; 的金額無效：&apos;%s&apos; (至少須為 %s)</translation>
    </message>
    <message>
        <source>Invalid amount for -maxtxfee=&lt;amount&gt;: &apos;%s&apos;</source>
        <translation>-maxtxfee=&lt;amount&gt; 的金額無效：&apos;%s&apos;</translation>
    </message>
    <message>
        <source>-maxtxfee is set very high! Fees this large could be paid on a single transaction.</source>
        <translation>-maxtxfee 設定得非常高！單筆交易就可能支付這麼高的手續費。</translation>
    </message>
    <message>
        <source>Invalid amount for -maxtxfee=&lt;amount&gt;: &apos;%s&apos; (must be at least the minrelay fee of %s to prevent stuck transactions)</source>
        <translation>-maxtxfee=&lt;amount&gt; 的金額無效：&apos;%s&apos; (至少須為最低轉送手續費 %s，以免交易卡住)</translation>
    </message>
    <message>
        <source>Cannot obtain a lock on data directory %s. Kova Core is probably already running.</source>
        <translation>無法鎖定資料目錄 %s。Kova Core 可能已在執行。</translation>
    </message>
    <message>
        <source>Initialization sanity check failed. Kova Core is shutting down.</source>
        <translation>初始化自檢失敗，Kova Core 即將關閉。</translation>
    </message>
    <message>
        <source>Zapping all transactions from wallet...</source>
        <translation>正在清除錢包中的所有交易...</translation>
    </message>
    <message>
        <source>Error loading wallet.dat: Wallet corrupted</source>
        <translation>載入 wallet.dat 時發生錯誤：錢包已損毀</translation>
    </message>
    <message>
        <source>Error reading wallet.dat! All keys read correctly, but transaction data or address book entries might be missing or incorrect.</source>
        <translation>讀取 wallet.dat 時發生錯誤！所有金鑰均已正確讀取，但交易資料或通訊錄項目可能遺漏或有誤。</translation>
    </message>
    <message>
        <source>Error loading wallet.dat: Wallet requires newer version of Kova Core</source>
        <translation>載入 wallet.dat 時發生錯誤：此錢包需要更新版本的 Kova Core</translation>
    </message>
    <message>
        <source>Wallet needed to be rewritten: restart Kova Core to complete</source>
        <translation>錢包需要重寫：請重新啟動 Kova Core 以完成</translation>
    </message>
    <message>
        <source>Error loading wallet.dat</source>
        <translation>載入 wallet.dat 時發生錯誤</translation>
    </message>
    <message>
        <source>Cannot downgrade wallet</source>
        <translation>無法降級錢包</translation>
    </message>
    <message>
        <source>-mnemonic and -hdseed are ignored: %s exists already and was not made from them</source>
        <translation>已忽略 -mnemonic 和 -hdseed：%s 已經存在，且並非由它們產生</translation>
    </message>
    <message>
        <source>-mnemonic and -hdseed need -usehd=1</source>
        <translation>-mnemonic 和 -hdseed 需要 -usehd=1</translation>
    </message>
    <message>
        <source>Mnemonic passphrase is too long, must be at most 256 characters</source>
        <translation>助記詞密碼過長，最多 256 位元組</translation>
    </message>
    <message>
        <source>The value of -hdseed must be an even number of hexadecimal digits</source>
        <translation>-hdseed 的值必須是偶數個十六進位數字</translation>
    </message>
    <message>
        <source>Cannot write default address</source>
        <translation>無法寫入預設位址</translation>
    </message>
    <message>
        <source>Error loading %s: You can&apos;t enable HD on a already existing non-HD wallet</source>
        <translation>載入 %s 時發生錯誤：不能在已有的非 HD 錢包上啟用 HD</translation>
    </message>
    <message>
        <source>Error loading %s: You can&apos;t disable HD on a already existing HD wallet</source>
        <translation>載入 %s 時發生錯誤：不能在已有的 HD 錢包上停用 HD</translation>
    </message>
    <message>
        <source>Prune: last wallet synchronisation goes beyond pruned data. You need to -reindex (download the whole blockchain again in case of pruned node)</source>
        <translation>修剪：錢包上次同步的位置早於已修剪的資料。您需要使用 -reindex (修剪節點將重新下載整個區塊鏈)</translation>
    </message>
    <message>
        <source>Rescanning...</source>
        <translation>正在重新掃描...</translation>
    </message>
    <message>
        <source>A block cannot be read, so the wallet may lack transactions. Restart with -reindex to repair the block files.</source>
        <translation>有區塊無法讀取，錢包可能缺少交易。請使用 -reindex 重新啟動以修復區塊檔案。</translation>
    </message>
    <message>
        <source>Wallet %s resides outside data directory %s</source>
        <translation>錢包 %s 位於資料目錄 %s 之外</translation>
    </message>
    <message>
        <source>Verifying wallet...</source>
        <translation>正在驗證錢包...</translation>
    </message>
    <message>
        <source>wallet.dat corrupt, salvage failed</source>
        <translation>wallet.dat 已損毀，搶救失敗</translation>
    </message>
    <message>
        <source>Loading wallet...</source>
        <translation>正在載入錢包...</translation>
    </message>
    <message>
        <source>Make sure to encrypt your wallet and delete all non-encrypted backups after you verified that wallet works!</source>
        <translation>確認錢包可用後，請務必加密錢包並刪除所有未加密的備份！</translation>
    </message>
    <message>
        <source>Analyzing transactions,please wait...</source>
        <translation>正在分析交易，請稍候...</translation>
    </message>
    <message>
        <source>Importing...</source>
        <translation>正在匯入...</translation>
    </message>
    <message>
        <source>Error: A fatal internal error occurred, see debug.log for details</source>
        <translation>錯誤：發生致命的內部錯誤，詳情請見 debug.log</translation>
    </message>
    <message>
        <source>Error: Disk space is low!</source>
        <translation>錯誤：磁碟空間不足！</translation>
    </message>
    <message>
        <source>Warning: unknown new rules activated (versionbit %i)</source>
        <translation>警告：未知的新規則已啟用 (版本位元 %i)</translation>
    </message>
    <message>
        <source>Warning: Unknown block versions being mined! It&apos;s possible unknown rules are in effect</source>
        <translation>警告：有未知版本的區塊正在被挖出！可能有未知的規則已生效</translation>
    </message>
    <message>
        <source>The wallet is encrypted, but its file may still hold old copies of the keys that are not: it could not be rewritten. This will be tried again at the next start. Make sure that there is room on the disk.</source>
        <translation>錢包已加密，但檔案無法重寫，其中可能仍留有未加密的舊金鑰。下次啟動時將重試。請確保磁碟有足夠的空間。</translation>
    </message>
    <message>
        <source>Some keys of this wallet were lost with a damaged part of its file. They follow from its seed: unlock the wallet once and restart the program. It will then look for payments to them.</source>
        <translation>此錢包的部分金鑰隨檔案的損毀部分一同遺失。它們可由種子推導：請解鎖一次錢包並重新啟動程式，程式隨後會尋找付給這些金鑰的款項。</translation>
    </message>
    <message>
        <source>Loading wallet... (%3.2f %%)</source>
        <translation>正在載入錢包... (%3.2f %%)</translation>
    </message>
    <message>
        <source>Mixwell requires a collateral transaction and could not locate an acceptable input!</source>
        <translation>混維需要一筆抵押交易，但找不到合適的輸入！</translation>
    </message>
    <message>
        <source>Unable to sign collateral transaction!</source>
        <translation>無法簽署抵押交易！</translation>
    </message>
    <message>
        <source>Mixwell uses exact denominated amounts to send funds, you might simply need to anonymize some more coins.</source>
        <translation>混維使用精確的面額付款，您可能只需再匿名一些幣。</translation>
    </message>
    <message>
        <source>Quicklock requires inputs with at least %d confirmations, you might need to wait a few minutes and try again.</source>
        <translation>閃鎖要求輸入至少有 %d 個確認，您可能需要等待幾分鐘後再試一次。</translation>
    </message>
    <message>
        <source>Please transfer at least 0.01 KOVA to address(%s).</source>
        <translation>請向位址 (%s) 轉入至少 0.01 KOVA。</translation>
    </message>
    <message>
        <source>Transactions of assets cannot be funded</source>
        <translation>無法為資產交易注資</translation>
    </message>
    <message>
        <source>Wasn&apos;t able to create wallet backup folder %s!</source>
        <translation>無法建立錢包備份資料夾 %s！</translation>
    </message>
    <message>
        <source>Failed to create backup %s!</source>
        <translation>無法建立備份 %s！</translation>
    </message>
    <message>
        <source>Wallet is locked, can&apos;t replenish keypool! Automatic backups and mixing are disabled, please unlock your wallet to replenish keypool.</source>
        <translation>錢包已鎖定，無法補充金鑰池！自動備份和混幣已停用，請解鎖錢包以補充金鑰池。</translation>
    </message>
    <message>
        <source>Failed to create backup, error: %s</source>
        <translation>無法建立備份，錯誤：%s</translation>
    </message>
    <message>
        <source>Failed to delete backup, error: %s</source>
        <translation>無法刪除備份，錯誤：%s</translation>
    </message>
    <message>
        <source>Error initializing wallet database environment %s!</source>
        <translation>初始化錢包資料庫環境 %s 時發生錯誤！</translation>
    </message>
    <message>
        <source>Wallet file %s is missing, but there is an unfinished copy of it, %s. Restore the wallet from a backup, or rename the copy.</source>
        <translation>錢包檔案 %s 不存在，但有一份未完成的副本 %s。請從備份恢復錢包，或重新命名該副本。</translation>
    </message>
    <message>
        <source>Warning: wallet.dat corrupt, data salvaged! Original wallet.dat saved as wallet.{timestamp}.bak in %s; if your balance or transactions are incorrect you should restore from a backup.</source>
        <translation>警告：wallet.dat 已損毀，資料已搶救！原 wallet.dat 已儲存為 %s 中的 wallet.{timestamp}.bak；如果餘額或交易不正確，請從備份恢復。</translation>
    </message>
    <message>
        <source>ZeroMQ cannot publish at %s, so nothing is published</source>
        <translation>ZeroMQ 無法在 %s 發布，因此不會發布任何內容</translation>
    </message>
    <message>
        <source>Warning: incorrect parameter -walletbackupsdir, path must exist! Using default path.</source>
        <translation>警告：參數 -walletbackupsdir 不正確，該路徑必須存在！將使用預設路徑。</translation>
    </message>
    <message>
        <source>Already have that input.</source>
        <translation>已有該輸入。</translation>
    </message>
    <message>
        <source>No matching denominations found for mixing.</source>
        <translation>找不到可供混幣的相同面額。</translation>
    </message>
    <message>
        <source>Entries are full.</source>
        <translation>項目已滿。</translation>
    </message>
    <message>
        <source>Not compatible with existing transactions.</source>
        <translation>與現有交易不相容。</translation>
    </message>
    <message>
        <source>Transaction fees are too high.</source>
        <translation>交易手續費過高。</translation>
    </message>
    <message>
        <source>Collateral not valid.</source>
        <translation>抵押無效。</translation>
    </message>
    <message>
        <source>Input is not valid.</source>
        <translation>輸入無效。</translation>
    </message>
    <message>
        <source>Invalid script detected.</source>
        <translation>偵測到無效的指令碼。</translation>
    </message>
    <message>
        <source>Transaction not valid.</source>
        <translation>交易無效。</translation>
    </message>
    <message>
        <source>Entry exceeds maximum size.</source>
        <translation>項目超出大小上限。</translation>
    </message>
    <message>
        <source>Not in the Masternode list.</source>
        <translation>不在主節點清單中。</translation>
    </message>
    <message>
        <source>Incompatible mode.</source>
        <translation>模式不相容。</translation>
    </message>
    <message>
        <source>Non-standard public key detected.</source>
        <translation>偵測到非標準公鑰。</translation>
    </message>
    <message>
        <source>This is not a Masternode.</source>
        <translation>這不是主節點。</translation>
    </message>
    <message>
        <source>Masternode queue is full.</source>
        <translation>主節點佇列已滿。</translation>
    </message>
    <message>
        <source>Last Mixwell was too recent.</source>
        <translation>距上次混維時間太短。</translation>
    </message>
    <message>
        <source>Session not complete!</source>
        <translation>工作階段人數未滿！</translation>
    </message>
    <message>
        <source>Missing input transaction information.</source>
        <translation>缺少輸入交易的資訊。</translation>
    </message>
    <message>
        <source>Incompatible version.</source>
        <translation>版本不相容。</translation>
    </message>
    <message>
        <source>No errors detected.</source>
        <translation>未發現錯誤。</translation>
    </message>
    <message>
        <source>Transaction created successfully.</source>
        <translation>交易建立成功。</translation>
    </message>
    <message>
        <source>Your entries added successfully.</source>
        <translation>您的項目已成功加入。</translation>
    </message>
    <message>
        <source>Unknown response.</source>
        <translation>未知的回應。</translation>
    </message>
    <message>
        <source>Synchronizing block data</source>
        <translation>正在同步區塊資料</translation>
    </message>
    <message>
        <source>Transaction amounts must be positive</source>
        <translation>交易金額必須為正數</translation>
    </message>
    <message>
        <source>Invalid locked month (min: 0, max: 120)</source>
        <translation>無效的鎖定月數 (最少 0，最多 120)</translation>
    </message>
    <message>
        <source>Unable to locate enough Mixwell denominated funds for this transaction.</source>
        <translation>沒有足夠的混維面額資金用於此交易。</translation>
    </message>
    <message>
        <source>Unable to locate enough Mixwell non-denominated funds for this transaction that are not equal 1000 KOVA.</source>
        <translation>沒有足夠的、金額不等於 1000 KOVA 的混維非面額資金用於此交易。</translation>
    </message>
    <message>
        <source>Unable to locate enough funds for this transaction that are not equal 1000 KOVA.</source>
        <translation>沒有足夠的、金額不等於 1000 KOVA 的資金用於此交易。</translation>
    </message>
    <message>
        <source>Reach the current change limit,please try again later.</source>
        <translation>已達到目前的找零次數上限，請稍後再試一次。</translation>
    </message>
    <message>
        <source>Insufficient funds.</source>
        <translation>餘額不足。</translation>
    </message>
    <message>
        <source>Quicklock doesn&apos;t support sending high values of transaction inputs yet. Values of transaction inputs are currently limited to %1 KOVA.</source>
        <translation>閃鎖暫不支援輸入金額很高的交易。交易的輸入金額目前以 %1 KOVA 為限。</translation>
    </message>
    <message>
        <source>Signing transaction failed</source>
        <translation>交易簽署失敗</translation>
    </message>
    <message>
        <source>Transaction too large</source>
        <translation>交易過大</translation>
    </message>
    <message>
        <source>Transaction reserver is too large</source>
        <translation>交易的附加資料過大</translation>
    </message>
    <message>
        <source>Transaction too large for fee policy</source>
        <translation>交易過大，不符合手續費規則</translation>
    </message>
    <message>
        <source>Transaction amount too small</source>
        <translation>交易金額太小</translation>
    </message>
    <message>
        <source>The transaction amount is too small to pay the fee</source>
        <translation>交易金額太小，不足以支付手續費</translation>
    </message>
    <message>
        <source>The transaction amount is too small to send after the fee has been deducted</source>
        <translation>扣除手續費後的交易金額太小，無法傳送</translation>
    </message>
    <message>
        <source>Cannot get admin address</source>
        <translation>無法取得管理員位址</translation>
    </message>
    <message>
        <source>Cannot get app info by app id</source>
        <translation>無法依應用程式 ID 取得應用程式資訊</translation>
    </message>
    <message>
        <source>Register app need 1 admin only</source>
        <translation>註冊應用程式只能有 1 個管理員</translation>
    </message>
    <message>
        <source>Cannot get asset info by asset id</source>
        <translation>無法依資產 ID 取得資產資訊</translation>
    </message>
    <message>
        <source>Get candy information failed</source>
        <translation>取得糖果資訊失敗</translation>
    </message>
    <message>
        <source>Asset transfer transaction can use locked function only</source>
        <translation>只有資產轉讓交易可以使用鎖定功能</translation>
    </message>
    <message>
        <source>Please transfer at least 0.01 KOVA to wallet.</source>
        <translation>請向錢包轉入至少 0.01 KOVA。</translation>
    </message>
    <message>
        <source>Insufficient asset funds.</source>
        <translation>資產餘額不足。</translation>
    </message>
    <message>
        <source>Reach the current asset change limit,please try again later.</source>
        <translation>已達到目前的資產找零次數上限，請稍後再試一次。</translation>
    </message>
    <message>
        <source>Issue asset need 1 admin only</source>
        <translation>發行資產只能有 1 個管理員</translation>
    </message>
    <message>
        <source>Every user of this computer can read %s, which holds secrets:%s. Close the file to them (chmod 600).</source>
        <translation>本機的所有使用者都能讀取 %s，其中含有機密：%s。請禁止他人讀取該檔案（chmod 600）。</translation>
    </message>
    <message>
        <source>Another program already listens for commands on address %s port %i. It would get the passwords that are meant for this one. End it, or choose another port with -rpcport.</source>
        <translation>另一個程式已在位址 %s 連接埠 %i 上監聽命令，它會得到發給本程式的密碼。請結束該程式，或用 -rpcport 選擇其他連接埠。</translation>
    </message>
    <message>
        <source>%s still holds the words or the seed of the wallet. Whoever reads them can take all its coins, encrypted or not: keep them in a safe place and remove them from the file.</source>
        <translation>%s 中仍有錢包的助記詞或種子。無論錢包是否加密，讀到它們的人都能取走全部幣：請將其妥善保管，並從該檔案中刪除。</translation>
    </message>
    <message>
        <source>The wallet&apos;s seed is damaged: it can make no new addresses and cannot be encrypted, but what it still has can be spent. To leave it, save its keys with dumpwallet, start with a backup of the wallet or with a new one made from your words, and bring the keys there with importwallet.</source>
        <translation>錢包的種子已損毀：它無法再產生新位址，也無法加密，但其中剩餘的幣仍可花費。要停用此錢包，請用 dumpwallet 儲存其金鑰，改用錢包的備份或用您的助記詞建立的新錢包啟動，再用 importwallet 把金鑰匯入其中。</translation>
    </message>
    <message>
        <source>Warning: The wallet&apos;s keys of these addresses are damaged, so that their coins cannot be spent: %s. Give out none of them any more, and look for the keys in a backup.</source>
        <translation>警告：錢包中以下位址的金鑰已損毀，其中的幣無法花費：%s。請勿再把這些位址交給他人，並在備份中尋找這些金鑰。</translation>
    </message>
    <message>
        <source>Another program uses the wallet %s.</source>
        <translation>另一個程式正在使用錢包 %s。</translation>
    </message>
    <message>
        <source>Cannot open %s: %s</source>
        <translation>無法開啟 %s：%s</translation>
    </message>
    <message>
        <source>The blocks are missing in %s. Make sure that the disk which holds them is connected.</source>
        <translation>%s 中沒有區塊。請確認存放區塊的磁碟已連接。</translation>
    </message>
    <message>
        <source>The clock of this computer is wrong: it shows %s (UTC), but there is a block of %s. Set the date and time, and start again.</source>
        <translation>本機時鐘有誤：顯示為 %s（UTC），但已有 %s 的區塊。請校正日期和時間後重新啟動。</translation>
    </message>
    <message>
        <source>The wallet could not be encrypted: its file cannot be written. Make sure that there is room on the disk, and start the program again.</source>
        <translation>錢包未能加密：無法寫入其檔案。請確保磁碟有足夠空間，然後重新啟動程式。</translation>
    </message>
    <message>
        <source>Some coins are still taking part in mixing. They can be spent in a few minutes.</source>
        <translation>部分幣仍在參與混幣，幾分鐘後才能花費。</translation>
    </message>
    <message>
        <source>Cannot write to data directory %s: %s.</source>
        <translation>無法寫入資料目錄 %s：%s。</translation>
    </message>
    <message>
        <source>Warning: The wallet&apos;s logs are damaged or belong to another file, and are now in %s. The latest changes may be missing: if your balance or transactions are incorrect you should restore from a backup.</source>
        <translation>警告：錢包的日誌已損壞或屬於另一個檔案，現已移至 %s。最近的變更可能遺失：如果您的餘額或交易不正確，請從備份還原。</translation>
    </message>
    <message>
        <source>The system lets this program have no more threads. End other programs, or raise the limit of processes, and start again.</source>
        <translation>系統不允許本程式使用更多執行緒。請結束其他程式或提高處理程序數上限，然後重新啟動。</translation>
    </message>
    <message>
        <source>Warning: The network has left this node&apos;s chain after block %d. To follow it, enter in the console: invalidateblock %s</source>
        <translation>警告：網路已在區塊 %d 之後離開本節點的鏈。要跟隨網路，請在主控台中輸入：invalidateblock %s</translation>
    </message>
    <message>
        <source>Some coins came with a locked payment that is in no block yet. They can be spent once a block holds it.</source>
        <translation>有些幣來自尚未進入區塊的即時鎖定付款。進入區塊後即可使用。</translation>
    </message>
    <message>
        <source>Warning: The network has replaced the %d blocks after block %d. Payments in them may be gone, so look through your transactions.</source>
        <translation>警告：網路已取代 %d 個區塊（在區塊 %d 之後）。其中的付款可能已經消失，請檢查您的交易。</translation>
    </message>
    <message>
        <source>The wallet has its new passphrase, but KeePass could not store it. Keep the new one yourself: the one in KeePass does not open this wallet.</source>
        <translation>錢包已使用新密碼，但 KeePass 無法儲存它。請自行保管新密碼：KeePass 中的密碼打不開此錢包。</translation>
    </message>
    <message>
        <source>Warning: The network has left this node&apos;s chain after block %d. The blocks since then were pruned, so this node has to load the chain anew: restart it with -reindex.</source>
        <translation>警告：網路已在區塊 %d 之後離開本節點的鏈。此後的區塊已被修剪，因此本節點必須重新載入鏈：請使用 -reindex 重新啟動。</translation>
    </message>
    <message>
        <source>Keys that this wallet had made ahead were in use already, as after the return to an old backup. It may not see payments to later keys. Unlock it, fill its key pool and restart the program: it will look for them then.</source>
        <translation>此錢包預先產生的金鑰中有一些已被使用，恢復舊備份後就會如此。它可能看不到付給之後的金鑰的款項。請解鎖錢包、補充金鑰池並重新啟動程式，程式隨後會尋找這些款項。</translation>
    </message>
    <message>
        <source>So many payments are waiting that one with this fee would be dropped. Choose a higher fee.</source>
        <translation>等待中的付款太多，手續費如此低的付款會被丟棄。請選擇更高的手續費。</translation>
    </message>
    <message>
        <source>The free coins do not suffice. Others are frozen. They can be spent once they are unfrozen.</source>
        <translation>可用的幣不足。其他的幣已凍結，解凍後即可花費。</translation>
    </message>
    <message>
        <source>Copies of the wallet from before open without the passphrase, also those in %s and the .bak files in %s: delete them once the wallet opens with it.</source>
        <translation>以前的錢包副本無需密碼即可開啟，%s 中的副本和 %s 中的 .bak 檔案也是如此：確認錢包能用密碼開啟後，請將它們刪除。</translation>
    </message>
    <message>
        <source>There are backups of the wallet in %s. To use one, end Kova Core, move %s to another folder and copy the backup to its place.</source>
        <translation>%s 中有此錢包的備份。要使用其中一個，請結束 Kova Core，將 %s 移到其他資料夾，再把備份複製到它原來的位置。</translation>
    </message>
    <message>
        <source>Warning: %s is missing or empty, so a new wallet is made.</source>
        <translation>警告：%s 遺失或為空，因此新建了一個錢包。</translation>
    </message>
    <message>
        <source>The transaction could not be stored in the wallet and was not sent. Make sure that there is room on the disk.</source>
        <translation>交易無法儲存到錢包中，因此沒有送出。請確保磁碟有足夠的空間。</translation>
    </message>
    <message>
        <source>Warning: The wallet file cannot be written. Make sure that there is room on the disk.</source>
        <translation>警告：無法寫入錢包檔案。請確保磁碟有足夠的空間。</translation>
    </message>
    <message>
        <source>This wallet was restored or moved, or an older version of the program used it last. If it is your newest copy, all is well: only make a new backup soon. If there is a newer one, restore that: this one lacks the keys that were made later, and sees no payment to them.</source>
        <translation>此錢包是恢復或移動過來的，或者上次是由舊版程式使用的。如果這是您最新的副本，則一切正常：只需儘快重新備份。如有更新的副本，請恢復那一份：這一份沒有此後產生的金鑰，也看不到付給它們的款項。</translation>
    </message>
    <message>
        <source>%s cannot be read or written: %s</source>
        <translation>無法讀取或寫入 %s：%s</translation>
    </message>
    <message>
        <source>Error: Block %d on the disk is damaged or cannot be read. If the next start says so, too, restart with -reindex to repair the block files.</source>
        <translation>錯誤：磁碟上的區塊 %d 已損壞或無法讀取。如果下次啟動時仍出現此提示，請使用 -reindex 重新啟動以修復區塊檔案。</translation>
    </message>
    <message>
        <source>The free coins do not suffice. Others are frozen as the collateral of a masternode (%s), which ends for good when a payment spends them. They can be spent once they are unfrozen.</source>
        <translation>可用的幣不足。其他的幣是主節點（%s）的抵押金，已凍結；一旦被付款花費，該主節點就永久終止。解凍後即可花費。</translation>
    </message>
    <message>
        <source>%s is a wallet with keys that this one lacks. Choose another name for the backup.</source>
        <translation>%s 是一個錢包，其中有此錢包沒有的金鑰。請為備份另選一個名稱。</translation>
    </message>
    <message>
        <source>These options do not exist and are ignored: %s. Their names are spelt in small letters, and in %s without a hyphen or a [section].</source>
        <translation>以下選項不存在，已被忽略：%s。選項名稱使用小寫字母，在 %s 中不加連字號，也不放在 [區段] 下。</translation>
    </message>
    <message>
        <source>The quotation marks around mnemonicpassphrase in %s would be part of the passphrase. Remove them there. If they do belong to it, move it to the command line: -mnemonicpassphrase=&apos;&quot;...&quot;&apos;</source>
        <translation>%s 中 mnemonicpassphrase 兩側的引號會成為密碼的一部分。請在該檔案中刪除引號。如果引號確實屬於密碼，請改在命令列中給出：-mnemonicpassphrase=&apos;&quot;...&quot;&apos;</translation>
    </message>
    <message>
        <source>The seed of -hdseed is so short that others can guess it and take all coins. Use one of at least 32 digits, unless you restore a wallet that was made from this one.</source>
        <translation>-hdseed 的種子太短，他人可以猜出並取走所有幣。請使用至少 32 位的種子，除非您要還原由此種子建立的錢包。</translation>
    </message>
    <message>
        <source>%s cannot be used: leave %s out instead.</source>
        <translation>不能使用 %s：請直接去掉 %s。</translation>
    </message>
    <message>
        <source>%s=%s says neither yes nor no. Use 1 or 0.</source>
        <translation>%s=%s 既不是「是」也不是「否」。請使用 1 或 0。</translation>
    </message>
    <message>
        <source>Start it with -usehd=%d.</source>
        <translation>請使用 -usehd=%d 啟動。</translation>
    </message>
    <message>
        <source>%s=%s is no whole number. Use digits only.</source>
        <translation>%s=%s 不是整數。請只使用數字。</translation>
    </message>
    <message>
        <source>Error: The wallet&apos;s database has failed: %s. The next start restores what it has stored.</source>
        <translation>錯誤：錢包資料庫發生故障：%s。下次啟動時會還原已儲存的內容。</translation>
    </message>
    <message>
        <source>Tor control port, used when onion listening is on. Whatever program listens there gets the key of the onion service, and -torpassword if it asks for it (default: %s)</source>
        <translation>Tor 控制連接埠，在啟用 onion 監聽時使用。在那裡監聽的任何程式都會得到 onion 服務的金鑰，並可索取 -torpassword 的密碼 (預設：%s)</translation>
    </message>
</context>
</TS>
