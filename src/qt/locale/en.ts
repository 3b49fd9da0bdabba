<?xml version="1.0" encoding="utf-8"?>
<!DOCTYPE TS>
<TS version="2.1" language="en">
<context>
    <name>AddressBookPage</name>
    <message>
        <source>Exporting Successful</source>
        <translation>Export Successful</translation>
    </message>
    <message>
        <source>Exporting Failed</source>
        <translation>Export Failed</translation>
    </message>
</context>
<context>
    <name>ApplicationsRegistry</name>
    <message>
        <source>Maximum %1 characters ,URL start with http://</source>
        <translation>Up to %1 characters, beginning with http:// or https://</translation>
    </message>
    <message>
        <source>* Application Use Reference </source>
        <translation>* How applications are used: </translation>
    </message>
    <message>
        <source>Application registry</source>
        <translation>Register Application</translation>
    </message>
    <message>
        <source>Personal</source>
        <translation>Person</translation>
    </message>
    <message>
        <source>Detect exist</source>
        <translation>Check Name</translation>
    </message>
    <message>
        <source>Personal Name:</source>
        <translation>Person&apos;s Name:</translation>
    </message>
    <message>
        <source>Application name is available!</source>
        <translation>The application name is available.</translation>
    </message>
    <message>
        <source>Register application failed, please check your wallet and try again later!</source>
        <translation>The application could not be registered. Please check your wallet and try again later.</translation>
    </message>
    <message>
        <source>Application name input too long</source>
        <translation>The application name is too long.</translation>
    </message>
    <message>
        <source>Application name is internal reserved words, not allowed to use</source>
        <translation>The application name is reserved and cannot be used.</translation>
    </message>
    <message>
        <source>Application name existed!</source>
        <translation>The application name is already taken.</translation>
    </message>
    <message>
        <source>Company name input too long</source>
        <translation>The developer&apos;s name is too long.</translation>
    </message>
    <message>
        <source>Company name is internal reserved words, not allowed to use</source>
        <translation>The company name is reserved and cannot be used.</translation>
    </message>
    <message>
        <source>Personal name is internal reserved words, not allowed to use</source>
        <translation>The person&apos;s name is reserved and cannot be used.</translation>
    </message>
    <message>
        <source>Official URL input too long</source>
        <translation>The official URL is too long.</translation>
    </message>
    <message>
        <source>Official URL is internal reserved words, not allowed to use</source>
        <translation>The official URL is reserved and cannot be used.</translation>
    </message>
    <message>
        <source>Application logo URL input too long</source>
        <translation>The application logo URL is too long.</translation>
    </message>
    <message>
        <source>Application logo URL is internal reserved words, not allowed to use</source>
        <translation>The application logo URL is reserved and cannot be used.</translation>
    </message>
    <message>
        <source>Application cover URL input too long</source>
        <translation>The application cover URL is too long.</translation>
    </message>
    <message>
        <source>Application cover URL is internal reserved words, not allowed to use</source>
        <translation>The application cover URL is reserved and cannot be used.</translation>
    </message>
    <message>
        <source>Application description input too long</source>
        <translation>The application description is too long.</translation>
    </message>
    <message>
        <source>Application ID existed!</source>
        <translation>There is already an application with this ID.</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled!</source>
        <translation>The connection to the network is missing or disabled.</translation>
    </message>
    <message>
        <source>Insufficient kova funds,register applications need to consume %1</source>
        <translation>You do not have enough KOVA: registering an application costs %1.</translation>
    </message>
    <message>
        <source>Register applications need to consume %1, are you sure to register?</source>
        <translation>Registering an application costs %1. Are you sure you want to register it?</translation>
    </message>
</context>
<context>
    <name>AskPassphraseDialog</name>
    <message>
        <source>Serves to disable the trivial sendmoney when OS account compromised. Provides no real security.</source>
        <translation>Prevents simple payments by somebody who has got into your account on this computer. Provides no real security.</translation>
    </message>
    <message>
        <source>Enter the new passphrase to the wallet.&lt;br/&gt;Suggest use a passphrase of &lt;b&gt;ten or more random characters&lt;/b&gt;, or &lt;b&gt;eight or more words&lt;/b&gt;.</source>
        <translation>Enter the new passphrase for the wallet.&lt;br/&gt;Please use a passphrase of &lt;b&gt;ten or more random characters&lt;/b&gt;, or &lt;b&gt;eight or more words&lt;/b&gt;.</translation>
    </message>
    <message>
        <source>Enter the old passphrase and new passphrase to the wallet.</source>
        <translation>Enter the old and the new passphrase for the wallet.</translation>
    </message>
    <message>
        <source>Encrypting the wallet, this may take a few minutes to complete, please be patient.</source>
        <translation>The wallet is being encrypted. This may take a few minutes, please be patient.</translation>
    </message>
    <message>
        <source>Kova Core will close now to finish the encryption process. Remember that encrypting your wallet cannot fully protect your kovas from being stolen by malware infecting your computer.</source>
        <translation>Kova Core will close now to finish the encryption. Remember that encrypting your wallet cannot fully protect your coins from being stolen by malware on your computer.</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
    <message>
        <source>The passphrase entered for the wallet decryption was incorrect.</source>
        <translation>The passphrase of the wallet was incorrect.</translation>
    </message>
</context>
<context>
    <name>AssetSelector</name>
    <message>
        <source>Please select asset</source>
        <translation>Please select an asset.</translation>
    </message>
    <message>
        <source>Invalid asset name</source>
        <translation>There is no asset of this name.</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
</context>
<context>
    <name>AssetsDistribute</name>
    <message>
        <source>Assets distribute</source>
        <translation>Issue Asset</translation>
    </message>
    <message>
        <source>First Distribute</source>
        <translation>First Issue</translation>
    </message>
    <message>
        <source>Additional distribution</source>
        <translation>Additional Issue</translation>
    </message>
    <message>
        <source>For example: Gold,Maximum %1 characters</source>
        <translation>For example Gold; up to %1 characters</translation>
    </message>
    <message>
        <source>Detect Exist</source>
        <translation>Check Name</translation>
    </message>
    <message>
        <source>Maximum %1 characters </source>
        <translation>Up to %1 characters</translation>
    </message>
    <message>
        <source>For example: gram, the maximum %1 characters</source>
        <translation>For example gram; up to %1 characters</translation>
    </message>
    <message>
        <source>Can not exceed the total assets</source>
        <translation>At most the total amount</translation>
    </message>
    <message>
        <source>Decimals %1 to %2,for example:8 represent negative 8 times 10</source>
        <translation>%1 to %2; with 8, for example, 0.00000001 is the smallest amount</translation>
    </message>
    <message>
        <source>Destroyed</source>
        <translation>Can be destroyed</translation>
    </message>
    <message>
        <source>Distribute Candy</source>
        <translation>Give candy</translation>
    </message>
    <message>
        <source>Distribute</source>
        <translation>Issue</translation>
    </message>
    <message>
        <source>Distribute Type:</source>
        <translation>Kind of Issue:</translation>
    </message>
    <message>
        <source>Assets For Short:</source>
        <translation>Short Name:</translation>
    </message>
    <message>
        <source>Assets Unit:</source>
        <translation>Unit:</translation>
    </message>
    <message>
        <source>First Distribute Count:</source>
        <translation>First Issue:</translation>
    </message>
    <message>
        <source>Decimal:</source>
        <translation>Decimals:</translation>
    </message>
    <message>
        <source>Assets Description:</source>
        <translation>Description:</translation>
    </message>
    <message>
        <source>Comments:</source>
        <translation>Memo:</translation>
    </message>
    <message>
        <source>Candy Expire Time:</source>
        <translation>Months to Claim:</translation>
    </message>
    <message>
        <source>Asset Candy Ratio:</source>
        <translation>Candy Share:</translation>
    </message>
    <message>
        <source>Total Assets:</source>
        <translation>Total Amount:</translation>
    </message>
    <message>
        <source>Add Total Assets:</source>
        <translation>Amount to Add:</translation>
    </message>
    <message>
        <source>Between %1 ~ %2</source>
        <translation>Between %1 and %2</translation>
    </message>
    <message>
        <source>Current can add:%1</source>
        <translation>Up to %1 can be added</translation>
    </message>
    <message>
        <source>Assets name existed!</source>
        <translation>The asset name is already taken.</translation>
    </message>
    <message>
        <source>Assets name is available.</source>
        <translation>The asset name is available.</translation>
    </message>
    <message>
        <source>Issue asset failed, please check your wallet and try again later!</source>
        <translation>The asset could not be issued. Please check your wallet and try again later.</translation>
    </message>
    <message>
        <source>Add-issue asset failed, please check your wallet and try again later!</source>
        <translation>The additional issue failed. Please check your wallet and try again later.</translation>
    </message>
    <message>
        <source>Amount out of range</source>
        <translation>The amount is out of range.</translation>
    </message>
    <message>
        <source>The input amount is not matched decimal</source>
        <translation>The amount does not match the number of decimals.</translation>
    </message>
    <message>
        <source>Total amount of decimal no more than 19</source>
        <translation>The amount can have at most 19 digits with its decimals.</translation>
    </message>
    <message>
        <source>Asset name is internal reserved words, not allowed to use</source>
        <translation>The asset name is reserved and cannot be used.</translation>
    </message>
    <message>
        <source>Asset name input too long</source>
        <translation>The asset name is too long.</translation>
    </message>
    <message>
        <source>Existent asset name</source>
        <translation>The asset name is already taken.</translation>
    </message>
    <message>
        <source>Asset short name is internal reserved words, not allowed to use</source>
        <translation>The short name is reserved and cannot be used.</translation>
    </message>
    <message>
        <source>Asset abbreviation input too long</source>
        <translation>The short name is too long.</translation>
    </message>
    <message>
        <source>Existent asset short name</source>
        <translation>The short name is already taken.</translation>
    </message>
    <message>
        <source>Asset description input too long</source>
        <translation>The description is too long.</translation>
    </message>
    <message>
        <source>Asset unit is internal reserved words, not allowed to use</source>
        <translation>The unit is reserved and cannot be used.</translation>
    </message>
    <message>
        <source>Asset units input too long</source>
        <translation>The unit is too long.</translation>
    </message>
    <message>
        <source>Invalid asset total amount</source>
        <translation>The total amount must be at least 100.</translation>
    </message>
    <message>
        <source>Invalid first issue amount</source>
        <translation>The amount of the first issue is invalid.</translation>
    </message>
    <message>
        <source>First issue amount exceed total amount</source>
        <translation>The first issue exceeds the total amount.</translation>
    </message>
    <message>
        <source>Invalid asset decimals</source>
        <translation>The number of decimals is invalid.</translation>
    </message>
    <message>
        <source>Candy amount exceed first issue amount</source>
        <translation>The candy exceeds the first issue.</translation>
    </message>
    <message>
        <source>Remark input too long</source>
        <translation>The memo is too long.</translation>
    </message>
    <message>
        <source>Invalid first actual amount (min: 100)</source>
        <translation>Of the first issue, at least 100 units must remain after the candy.</translation>
    </message>
    <message>
        <source>Existent asset</source>
        <translation>There is already such an asset.</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled</source>
        <translation>The connection to the network is missing or disabled.</translation>
    </message>
    <message>
        <source>Insufficient kova funds,distribute the assets need to consume %1</source>
        <translation>You do not have enough KOVA: issuing an asset costs %1.</translation>
    </message>
    <message>
        <source>Put candy max %1 times,current can put %2 times.</source>
        <translation>Candy can be given %1 times at most; times left: %2. </translation>
    </message>
    <message>
        <source>Distribute assets need to consume %1, are you sure to distribute?</source>
        <translation>Issuing an asset costs %1. Are you sure you want to issue it?</translation>
    </message>
    <message>
        <source>%1 are given away as candy.</source>
        <translation>%1 are given as candy.</translation>
    </message>
    <message>
        <source>Asset: %1
Total: %2
Issued now: %3

The coins are gone for good, and the asset&apos;s name, total and decimals can never be changed.</source>
        <translation>Asset: %1
Total amount: %2
First issue: %3

The coins are gone for good, and the asset&apos;s name, total amount and decimals can never be changed.</translation>
    </message>
    <message>
        <source>The total amount of add assets cannot be 0</source>
        <translation>The amount to add cannot be 0.</translation>
    </message>
    <message>
        <source>All the assets have been distributed, and they should not be added</source>
        <translation>The total amount has been issued already, so nothing can be added.</translation>
    </message>
    <message>
        <source>Current Available:%1,asset can not be added</source>
        <translation>At most %1 can be added.</translation>
    </message>
    <message>
        <source>Please select asset name</source>
        <translation>Please select an asset.</translation>
    </message>
    <message>
        <source>Insufficient kova funds,add distribute the assets need to consume %1</source>
        <translation>You do not have enough KOVA: an additional issue costs %1.</translation>
    </message>
    <message>
        <source>Please transfer at least 0.01 KOVA to address(%1).</source>
        <translation>Please send at least 0.01 KOVA to the address %1.</translation>
    </message>
    <message>
        <source>you are going to add:%1,are you sure you wish to add distribute?</source>
        <translation>You are going to add %1. Are you sure you want to issue them?</translation>
    </message>
    <message>
        <source>Asset: %1

An addition cannot be taken back.</source>
        <translation>Asset: %1

An additional issue cannot be taken back.</translation>
    </message>
    <message numerus="yes">
        <source>The candy can be claimed for %n month(s). It cannot be taken back, not even what nobody claims.</source>
        <translation>
            <numerusform>The candy can be claimed for %n month. It cannot be taken back, not even what nobody claims.</numerusform>
            <numerusform>The candy can be claimed for %n months. It cannot be taken back, not even what nobody claims.</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>CandyPage</name>
    <message numerus="yes">
        <source>%n month(s)</source>
        <translation>
            <numerusform>%n month</numerusform>
            <numerusform>%n months</numerusform>
        </translation>
    </message>
    <message>
        <source>Put Candy</source>
        <translation>Give Candy</translation>
    </message>
    <message>
        <source>Get Candy</source>
        <translation>Claim Candy</translation>
    </message>
    <message>
        <source>Get History</source>
        <translation>Claim History</translation>
    </message>
    <message>
        <source>Release time</source>
        <translation>Given On</translation>
    </message>
    <message>
        <source>Assets name</source>
        <translation>Asset Name</translation>
    </message>
    <message>
        <source>Total candies</source>
        <translation>Total Candy</translation>
    </message>
    <message>
        <source>Expire time</source>
        <translation>Months to Claim</translation>
    </message>
    <message>
        <source>Operate</source>
        <translation>Action</translation>
    </message>
    <message>
        <source>Skip</source>
        <translation>Go</translation>
    </message>
    <message>
        <source>Total %1</source>
        <translation>Pages: %1</translation>
    </message>
    <message>
        <source>Get</source>
        <translation>Claim</translation>
    </message>
    <message>
        <source>Getting candy, please wait.</source>
        <translation>The candy is being claimed, please wait.</translation>
    </message>
    <message>
        <source>Non-existent asset id</source>
        <translation>There is no asset with this ID.</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled</source>
        <translation>The connection to the network is missing or disabled.</translation>
    </message>
    <message>
        <source>Invalid candy amount</source>
        <translation>The amount of candy is invalid.</translation>
    </message>
    <message>
        <source>Get candy transaction height fail</source>
        <translation>The block with this candy could not be found.</translation>
    </message>
    <message>
        <source>Candy expired</source>
        <translation>The candy has expired.</translation>
    </message>
    <message>
        <source>get all address kova amount failed</source>
        <translation>The amounts of KOVA that the addresses held could not be read.</translation>
    </message>
    <message>
        <source>get total kova amount failed</source>
        <translation>The total amount of KOVA could not be read.</translation>
    </message>
    <message>
        <source>Get candy need wait about %1 minutes</source>
        <translation>You can claim this candy in about %1 minutes.</translation>
    </message>
    <message>
        <source>Get candy need wait about %1 hours</source>
        <translation>You can claim this candy in about %1 hours.</translation>
    </message>
    <message>
        <source>Get candy need wait about %1 hours %2 minutes</source>
        <translation>You can claim this candy in about %1 hours and %2 minutes.</translation>
    </message>
    <message>
        <source>ok</source>
        <translation>OK</translation>
    </message>
    <message>
        <source>assets</source>
        <translation>Asset:</translation>
    </message>
    <message>
        <source>candy expire time:</source>
        <translation>Months to Claim:</translation>
    </message>
    <message>
        <source>Asset candy ratio:</source>
        <translation>Candy Share:</translation>
    </message>
    <message>
        <source>Comment:</source>
        <translation>Memo:</translation>
    </message>
    <message>
        <source>Send candy failed</source>
        <translation>Give Candy</translation>
    </message>
    <message>
        <source>Remark maximum 500 character.</source>
        <translation>The memo can have at most 500 characters.</translation>
    </message>
    <message>
        <source>Put candy failed, please check your wallet and try again later!</source>
        <translation>The candy could not be given. Please check your wallet and try again later.</translation>
    </message>
    <message>
        <source>Please select asset name</source>
        <translation>Please select an asset.</translation>
    </message>
    <message>
        <source>Invalid asset name</source>
        <translation>There is no asset of this name.</translation>
    </message>
    <message>
        <source>Put candy times used up</source>
        <translation>Candy of this asset cannot be given any more times.</translation>
    </message>
    <message>
        <source>Invalid asset candy amount</source>
        <translation>The amount of candy is invalid.</translation>
    </message>
    <message>
        <source>Invalid remarks</source>
        <translation>The memo is invalid.</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled.</source>
        <translation>The connection to the network is missing or disabled.</translation>
    </message>
    <message>
        <source>Insufficient kova funds</source>
        <translation>You do not have enough KOVA.</translation>
    </message>
    <message>
        <source>All distribute assets have been used, can not put candy</source>
        <translation>Nothing is left of what was issued, so no candy can be given.</translation>
    </message>
    <message>
        <source>You are going put candy:%1,current available assets:%2,can not put candy</source>
        <translation>You want to give %1 as candy, but only %2 are available.</translation>
    </message>
</context>
<context>
    <name>CoinControlDialog</name>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
    <message>
        <source>(un)select all</source>
        <translation>(Un)select all</translation>
    </message>
    <message>
        <source>Non-anonymized input selected. &lt;b&gt;Mixwell will be disabled.&lt;/b&gt;&lt;br&gt;&lt;br&gt;If you still want to use Mixwell, please deselect all non-nonymized inputs first and then check Mixwell checkbox again.</source>
        <translation>You have selected an input that is not anonymized. &lt;b&gt;Mixwell will be disabled.&lt;/b&gt;&lt;br&gt;&lt;br&gt;If you still want to use Mixwell, please deselect all such inputs first, and then tick Mixwell again.</translation>
    </message>
</context>
<context>
    <name>EditAddressDialog</name>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
</context>
<context>
    <name>FeeSection</name>
    <message numerus="yes">
        <source>Estimated to begin confirmation within %n block(s).</source>
        <translation>
            <numerusform>Estimated to begin confirmation within %n block.</numerusform>
            <numerusform>Estimated to begin confirmation within %n blocks.</numerusform>
        </translation>
    </message>
    <message>
        <source>collapse fee-settings</source>
        <translation>Hide the fee settings</translation>
    </message>
    <message>
        <source>Paying only the minimum fee is just fine as long as there is less transaction volume than space in the blocks.&lt;br /&gt;But be aware that this can end up in a never confirming transaction once there is more demand for kova transactions than the network can process.</source>
        <translation>Paying only the minimum fee is just fine as long as there is less transaction volume than space in the blocks.&lt;br /&gt;But the transaction may never be confirmed once there is more demand for transactions than the network can process.</translation>
    </message>
    <message>
        <source>(read the tooltip)</source>
        <translation>(read the tool tip)</translation>
    </message>
    <message>
        <source>Send as zero-fee transaction if possible</source>
        <translation>Send without a fee if possible</translation>
    </message>
</context>
<context>
    <name>GetCandyWorker</name>
    <message>
        <source>Failed to get the number of candy already received</source>
        <translation>The amount of candy that has been claimed could not be read.</translation>
    </message>
    <message>
        <source>The candy has been picked up</source>
        <translation>All of this candy has been claimed.</translation>
    </message>
    <message>
        <source>You have gotten this candy</source>
        <translation>You have already claimed this candy.</translation>
    </message>
    <message>
        <source>Invalid candy</source>
        <translation>The candy is invalid.</translation>
    </message>
    <message>
        <source>Get candy failed, please check your wallet and try again later!</source>
        <translation>The candy could not be claimed. Please check your wallet and try again later.</translation>
    </message>
</context>
<context>
    <name>HelpMessageDialog</name>
    <message>
        <source>Choose data directory on startup (default: %u)</source>
        <translation>Choose the data directory at start-up (default: %u)</translation>
    </message>
    <message>
        <source>Show splash screen on startup (default: %u)</source>
        <translation>Show the splash screen at start-up (default: %u)</translation>
    </message>
</context>
<context>
    <name>MainActions</name>
    <message>
        <source>Show or hide the main Window</source>
        <translation>Show or hide the main window</translation>
    </message>
    <message>
        <source>Show the Kova Core help message to get a list with possible Kova Core command-line options</source>
        <translation>Show the help message with the command-line options of Kova Core</translation>
    </message>
    <message>
        <source>Show the Mixwell basic information</source>
        <translation>Show basic information about Mixwell</translation>
    </message>
    <message>
        <source>Backup wallet to another location</source>
        <translation>Back up the wallet to another place</translation>
    </message>
    <message>
        <source>Open debugging console</source>
        <translation>Open the debug console</translation>
    </message>
    <message>
        <source>Show network monitor</source>
        <translation>Show the network monitor</translation>
    </message>
    <message>
        <source>Show peers info</source>
        <translation>Show information about peers</translation>
    </message>
    <message>
        <source>Show wallet repair options</source>
        <translation>Show the options to repair the wallet</translation>
    </message>
    <message>
        <source>Open configuration file</source>
        <translation>Open the configuration file</translation>
    </message>
    <message>
        <source>Open Masternode configuration file</source>
        <translation>Open the masternode configuration file</translation>
    </message>
</context>
<context>
    <name>MainStatusBar</name>
    <message numerus="yes">
        <source>%n active connection(s) to Kova network</source>
        <translation>
            <numerusform>%n active connection to the Kova network</numerusform>
            <numerusform>%n active connections to the Kova network</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>Processed %n block(s) of transaction history.</source>
        <translation>
            <numerusform>Processed %n block of transaction history.</numerusform>
            <numerusform>Processed %n blocks of transaction history.</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>MasternodeList</name>
    <message>
        <source>Note: Status of your masternodes in local wallet can potentially be slightly incorrect.&lt;br /&gt;Always wait for wallet to sync additional data and then double check from another node&lt;br /&gt;if your masternode should be running but you still do not see &quot;ENABLED&quot; in &quot;Status&quot; field.</source>
        <translation>Note: The status of your masternodes in this wallet can be slightly wrong.&lt;br /&gt;If your masternode should be running, but you do not see &quot;ENABLED&quot; in the column &quot;Status&quot;,&lt;br /&gt;wait until the wallet has synchronized the additional data, and then check from another node.</translation>
    </message>
    <message>
        <source>masternodes</source>
        <translation>Masternodes</translation>
    </message>
    <message>
        <source>Confirm all masternodes start</source>
        <translation>Confirm start of all masternodes</translation>
    </message>
    <message>
        <source>Command is not available right now</source>
        <translation>The command is not available right now</translation>
    </message>
    <message>
        <source>You can&apos;t use this command until masternode list is synced</source>
        <translation>You can use this command once the masternode list is synchronized.</translation>
    </message>
    <message>
        <source>Confirm missing masternodes start</source>
        <translation>Confirm start of missing masternodes</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
</context>
<context>
    <name>MixingBackup</name>
    <message>
        <source>WARNING! Something went wrong on automatic backup</source>
        <translation>WARNING! Something went wrong with the automatic backup</translation>
    </message>
    <message>
        <source>ERROR! Failed to create automatic backup</source>
        <translation>ERROR! The automatic backup could not be made</translation>
    </message>
</context>
<context>
    <name>MixingPanel</name>
    <message>
        <source>Automatic backups are disabled, no mixing available!</source>
        <translation>Automatic backups are disabled, so mixing is not available!</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
    <message>
        <source>WARNING! Failed to replenish keypool, please unlock your wallet to do so.</source>
        <translation>WARNING! The key pool could not be filled, please unlock your wallet for this</translation>
    </message>
    <message>
        <source>If you don&apos;t want to see internal Mixwell fees/transactions select &quot;Most Common&quot; as Type on the &quot;Transactions&quot; tab.</source>
        <translation>To hide the internal fees and transactions of Mixwell, select the type &quot;Most Common&quot; on the page &quot;Transactions&quot;.</translation>
    </message>
    <message>
        <source>Mixwell requires at least %1 to use.</source>
        <translation>Mixwell requires at least %1.</translation>
    </message>
    <message>
        <source>Wallet is locked and user declined to unlock. Disabling Mixwell.</source>
        <translation>The wallet is locked and was not unlocked, so Mixwell is disabled.</translation>
    </message>
    <message>
        <source>out of sync</source>
        <translation>not synchronized</translation>
    </message>
    <message>
        <source>Submitted Denom:</source>
        <translation>Denominations:</translation>
    </message>
    <message>
        <source>Try Mix</source>
        <translation>Try Mixing</translation>
    </message>
    <message>
        <source>Try to manually submit a Mixwell request.</source>
        <translation>Try to submit a Mixwell request now.</translation>
    </message>
</context>
<context>
    <name>MixingProgress</name>
    <message numerus="yes">
        <source>%n Rounds</source>
        <translation>
            <numerusform>%n Round</numerusform>
            <numerusform>%n Rounds</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>Denominated inputs have %5 of %n rounds on average</source>
        <translation>
            <numerusform>Denominated inputs have %5 of %n round on average</numerusform>
            <numerusform>Denominated inputs have %5 of %n rounds on average</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>ModalOverlay</name>
    <message>
        <source>Attempting to spend Kova that are affected by not-yet-displayed transactions will not be accepted by the network.</source>
        <translation>The network does not accept payments with coins that are affected by transactions not displayed yet.</translation>
    </message>
    <message>
        <source>Estimated time left until synced</source>
        <translation>Estimated time left until synchronized</translation>
    </message>
</context>
<context>
    <name>OptionsDialog</name>
    <message>
        <source>The start on system login could not be changed.</source>
        <translation>The setting to start on system login could not be changed.</translation>
    </message>
    <message>
        <source>The supplied proxy address is invalid.</source>
        <translation>The proxy address is invalid.</translation>
    </message>
    <message>
        <source>Whether to show coin control features or not.</source>
        <translation>Whether to show the coin control features.</translation>
    </message>
    <message>
        <source>Show Masternodes Tab</source>
        <translation>Show the page Masternodes</translation>
    </message>
    <message>
        <source>Show additional tab listing all your masternodes in first sub-tab&lt;br/&gt;and all masternodes on the network in second sub-tab.</source>
        <translation>Show an additional page that lists your masternodes on its first tab&lt;br/&gt;and all masternodes of the network on its second.</translation>
    </message>
    <message>
        <source>Enable advanced Mixwell interface</source>
        <translation>Enable the advanced Mixwell interface</translation>
    </message>
    <message>
        <source>Show additional information and buttons for Mixwell on overview screen.</source>
        <translation>Show additional information and buttons for Mixwell on the overview.</translation>
    </message>
    <message>
        <source>Whether to use experimental Mixwell mode with multiple mixing sessions per block.&lt;br/&gt;Note: You must use this feature carefully.&lt;br/&gt;Make sure you always have recent wallet (auto)backup in a safe place!</source>
        <translation>Whether to use the experimental Mixwell mode with several mixing sessions per block.&lt;br/&gt;Note: Use this feature with care.&lt;br/&gt;Make sure that you always have a recent (automatic) backup of the wallet in a safe place!</translation>
    </message>
    <message>
        <source>This setting determines the amount of individual masternodes that an input will be anonymized through.&lt;br/&gt;More rounds of anonymization gives a higher degree of privacy, but also costs more in fees.</source>
        <translation>This setting determines through how many different masternodes an input is anonymized.&lt;br/&gt;More rounds give more privacy, but also cost more in fees.</translation>
    </message>
    <message>
        <source>This amount acts as a threshold to turn off Mixwell once it&apos;s reached.</source>
        <translation>Mixwell stops once this amount is reached.</translation>
    </message>
    <message>
        <source>Shows, if the supplied default SOCKS5 proxy is used to reach peers via this network type.</source>
        <translation>Shows whether the default SOCKS5 proxy is used to reach peers through this type of network.</translation>
    </message>
    <message>
        <source>Choose the default subdivision unit to show in the interface and when sending coins.</source>
        <translation>Choose the unit in which amounts are shown and entered.</translation>
    </message>
</context>
<context>
    <name>OverViewEntry</name>
    <message>
        <source>total:</source>
        <translation>Total:</translation>
    </message>
</context>
<context>
    <name>PayloadFields</name>
    <message>
        <source>Maximum %1 characters</source>
        <translation>Up to %1 characters</translation>
    </message>
    <message>
        <source>The minimum %1 month, the maximum %2 months</source>
        <translation>%1 to %2 months</translation>
    </message>
    <message>
        <source>Assets Total 1‰ </source>
        <translation>1‰ of the total amount</translation>
    </message>
    <message>
        <source>Assets Total 10%</source>
        <translation>10% of the total amount</translation>
    </message>
</context>
<context>
    <name>PayloadForm</name>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
    <message>
        <source>Wallet unavailable</source>
        <translation>The wallet is not available.</translation>
    </message>
    <message>
        <source>Invalid cancelled kova amount</source>
        <translation>Assets and applications are not possible yet, because this block chain is too short. Nothing was burnt.</translation>
    </message>
    <message>
        <source>Invalid asset name</source>
        <translation>There is no asset of this name.</translation>
    </message>
    <message>
        <source>Non-existent asset id</source>
        <translation>There is no asset with this ID.</translation>
    </message>
    <message>
        <source>You are not the admin</source>
        <translation>You are not the admin of this asset.</translation>
    </message>
    <message>
        <source>Invalid candy expired (min: %1, max: %2)</source>
        <translation>Candy can be claimed for %1 to %2 months.</translation>
    </message>
    <message>
        <source>Insufficient kova funds, this transaction requires a transaction fee of at least %1!</source>
        <translation>You do not have enough KOVA: this transaction needs a fee of at least %1.</translation>
    </message>
</context>
<context>
    <name>QObject</name>
    <message numerus="yes">
        <source>%n second(s)</source>
        <translation>
            <numerusform>%n second</numerusform>
            <numerusform>%n seconds</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n minute(s)</source>
        <translation>
            <numerusform>%n minute</numerusform>
            <numerusform>%n minutes</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n hour(s)</source>
        <translation>
            <numerusform>%n hour</numerusform>
            <numerusform>%n hours</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n day(s)</source>
        <translation>
            <numerusform>%n day</numerusform>
            <numerusform>%n days</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n week(s)</source>
        <translation>
            <numerusform>%n week</numerusform>
            <numerusform>%n weeks</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>%n year(s)</source>
        <translation>
            <numerusform>%n year</numerusform>
            <numerusform>%n years</numerusform>
        </translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
</context>
<context>
    <name>QRImageWidget</name>
    <message>
        <source>Resulting URI too long, try to reduce the text for label / message.</source>
        <translation>The resulting URI is too long. Try a shorter label or message.</translation>
    </message>
    <message>
        <source>Error encoding URI into QR Code.</source>
        <translation>The URI could not be turned into a QR code.</translation>
    </message>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
</context>
<context>
    <name>QuenaryGUI</name>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
</context>
<context>
    <name>RPCConsole</name>
    <message>
        <source>Using BerkeleyDB version</source>
        <translation>BerkeleyDB version</translation>
    </message>
    <message>
        <source>Datadir</source>
        <translation>Data directory</translation>
    </message>
    <message>
        <source>Startup time</source>
        <translation>Start-up time</translation>
    </message>
    <message>
        <source>Last Send</source>
        <translation>Last Sent</translation>
    </message>
    <message>
        <source>Last Receive</source>
        <translation>Last Received</translation>
    </message>
    <message>
        <source>Rescan blockchain files</source>
        <translation>Rescan block chain files</translation>
    </message>
    <message>
        <source>-zapwallettxes=1: Recover transactions from blockchain (keep meta-data, e.g. account owner).</source>
        <translation>-zapwallettxes=1: Recover transactions from the block chain (keep their metadata, such as the account owner).</translation>
    </message>
    <message>
        <source>-zapwallettxes=2: Recover transactions from blockchain (drop meta-data).</source>
        <translation>-zapwallettxes=2: Recover transactions from the block chain (drop their metadata).</translation>
    </message>
    <message>
        <source>-upgradewallet: Upgrade wallet to latest format on startup. (Note: this is NOT an update of the wallet itself!)</source>
        <translation>-upgradewallet: Upgrade the wallet to the latest format at start-up. (Note: this is NOT an update of the program itself!)</translation>
    </message>
    <message>
        <source>-reindex: Rebuild block chain index from current blk000??.dat files.</source>
        <translation>-reindex: Rebuild the block chain index from the present blk000??.dat files.</translation>
    </message>
    <message>
        <source>The buttons below will restart the wallet with command-line options to repair the wallet, fix issues with corrupt blockhain files or missing/obsolete transactions.</source>
        <translation>The buttons below restart the program with command-line options that repair the wallet, damaged block chain files, or missing or obsolete transactions.</translation>
    </message>
</context>
<context>
    <name>ReceiveCoinsDialog</name>
    <message>
        <source>Maximum 30 characters</source>
        <translation>Up to 30 characters</translation>
    </message>
    <message>
        <source>Maximum 150 characters</source>
        <translation>Up to 150 characters</translation>
    </message>
    <message>
        <source>Assets</source>
        <translation>Asset:</translation>
    </message>
</context>
<context>
    <name>RecordFilterBar</name>
    <message>
        <source>Enter assets name to search</source>
        <translation>Enter asset name to search</translation>
    </message>
    <message>
        <source>Enter application id to search</source>
        <translation>Enter application ID to search</translation>
    </message>
    <message>
        <source>Enter manager address to search</source>
        <translation>Enter admin address to search</translation>
    </message>
    <message>
        <source>unreasonable date range</source>
        <translation>Invalid Date Range</translation>
    </message>
    <message>
        <source>Start date cannot be later than the end date.</source>
        <translation>The start date cannot be later than the end date.</translation>
    </message>
    <message>
        <source>End date cannot be earlier than start date.</source>
        <translation>The end date cannot be earlier than the start date.</translation>
    </message>
</context>
<context>
    <name>RecordTable</name>
    <message>
        <source>First Distribute</source>
        <translation>First Issue</translation>
    </message>
    <message>
        <source>Add Distribute</source>
        <translation>Additional Issue</translation>
    </message>
    <message>
        <source>Assets name</source>
        <translation>Asset Name</translation>
    </message>
    <message>
        <source>Locked Month</source>
        <translation>Months</translation>
    </message>
    <message>
        <source>Locked month of transaction.</source>
        <translation>For how many months the transaction is locked.</translation>
    </message>
    <message>
        <source>Unlocked Height</source>
        <translation>Unlock Height</translation>
    </message>
    <message>
        <source>Unlocked height of transaction.</source>
        <translation>Height of the block that unlocks the transaction.</translation>
    </message>
    <message>
        <source>Locked Status</source>
        <translation>Lock Status</translation>
    </message>
    <message>
        <source>Current locked status: locking or unlocked.</source>
        <translation>Whether the transaction is locked or unlocked.</translation>
    </message>
    <message>
        <source>Date and time that the candy was received.</source>
        <translation>Date and time that the candy was claimed.</translation>
    </message>
    <message>
        <source>The Assets name of the candy.</source>
        <translation>Name of the asset.</translation>
    </message>
    <message>
        <source>User-defined intent/purpose of the candy receive.</source>
        <translation>User-defined intent/purpose of the claim.</translation>
    </message>
    <message>
        <source>Assets amount</source>
        <translation>Amount</translation>
    </message>
    <message>
        <source>Date and time that the assets was distributed.</source>
        <translation>Date and time that the asset was issued.</translation>
    </message>
    <message>
        <source>Assets name of distribute.</source>
        <translation>Name of the issued asset.</translation>
    </message>
    <message>
        <source>Type of assets distribute.</source>
        <translation>Whether this is the first issue or an additional one.</translation>
    </message>
    <message>
        <source>User-defined intent/purpose of the assets distribute.</source>
        <translation>User-defined intent/purpose of the issue.</translation>
    </message>
    <message>
        <source>Date and time that the application was registed.</source>
        <translation>Date and time that the application was registered.</translation>
    </message>
    <message>
        <source>Application Name of assets regist.</source>
        <translation>Name of the registered application.</translation>
    </message>
    <message>
        <source>Application ID of assets regist.</source>
        <translation>ID of the registered application.</translation>
    </message>
    <message>
        <source>Manager Address</source>
        <translation>Admin Address</translation>
    </message>
    <message>
        <source>Manager address of assets regist.</source>
        <translation>Admin address of the registered application.</translation>
    </message>
    <message>
        <source>Export Get Candy History</source>
        <translation>Export Claim History</translation>
    </message>
    <message>
        <source>The get candy history was successfully saved to %1.</source>
        <translation>The claim history was successfully saved to %1.</translation>
    </message>
    <message>
        <source>There was an error trying to save the get candy history to %1.</source>
        <translation>There was an error trying to save the claim history to %1.</translation>
    </message>
    <message>
        <source>Export Assets Distribute History</source>
        <translation>Export Issue History</translation>
    </message>
    <message>
        <source>The assets distribute history was successfully saved to %1.</source>
        <translation>The issue history was successfully saved to %1.</translation>
    </message>
    <message>
        <source>There was an error trying to save the assets distribute history to %1.</source>
        <translation>There was an error trying to save the issue history to %1.</translation>
    </message>
    <message>
        <source>Export Application Registry History</source>
        <translation>Export Registration History</translation>
    </message>
    <message>
        <source>The Application registry history was successfully saved to %1.</source>
        <translation>The registration history was successfully saved to %1.</translation>
    </message>
    <message>
        <source>There was an error trying to save the Application registry history to %1.</source>
        <translation>There was an error trying to save the registration history to %1.</translation>
    </message>
    <message>
        <source>Locked Month</source>
        <comment>exported</comment>
        <translation>Locked Month</translation>
    </message>
    <message>
        <source>Unlocked Height</source>
        <comment>exported</comment>
        <translation>Unlocked Height</translation>
    </message>
    <message>
        <source>Locked Status</source>
        <comment>exported</comment>
        <translation>Locked Status</translation>
    </message>
</context>
<context>
    <name>RecordView</name>
    <message>
        <source>Exporting Successful</source>
        <translation>Export Successful</translation>
    </message>
    <message>
        <source>Exporting Failed</source>
        <translation>Export Failed</translation>
    </message>
</context>
<context>
    <name>RequestHistory</name>
    <message>
        <source>Requested payments history</source>
        <translation>Requested Payments</translation>
    </message>
    <message numerus="yes">
        <source>Remove %n request(s) from the list? What is paid for them still arrives.</source>
        <translation>
            <numerusform>Remove %n request from the list? What is paid for it still arrives.</numerusform>
            <numerusform>Remove %n requests from the list? What is paid for them still arrives.</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>SendCoinsDialog</name>
    <message>
        <source>Assets</source>
        <translation>Asset:</translation>
    </message>
    <message>
        <source>Confirm the send action</source>
        <translation>Send the payment</translation>
    </message>
    <message>
        <source>Can not use Mixwell or Quicklock if you create locked transaction</source>
        <translation>Mixwell and Quicklock cannot be used for coins that are locked.</translation>
    </message>
    <message>
        <source>Confirm send coins</source>
        <translation>Confirm Payment</translation>
    </message>
</context>
<context>
    <name>SendCoinsEntry</name>
    <message>
        <source>&amp;Locked Month:</source>
        <translation>Months &amp;Locked:</translation>
    </message>
    <message>
        <source>The memo content will be written into the block chain, which everyone can see</source>
        <translation>The memo is written into the block chain, where everybody can read it</translation>
    </message>
    <message>
        <source>The locked month of transaction</source>
        <translation>For how many months the coins are locked</translation>
    </message>
</context>
<context>
    <name>SendTexts</name>
    <message numerus="yes">
        <source>Locked for %n month(s). Nothing frees it earlier.</source>
        <translation>
            <numerusform>Locked for %n month. Nothing frees it earlier.</numerusform>
            <numerusform>Locked for %n months. Nothing frees it earlier.</numerusform>
        </translation>
    </message>
    <message>
        <source>(mixwell requires this amount to be rounded up to the nearest %1).</source>
        <translation>(Mixwell requires this amount to be rounded up to the nearest %1).</translation>
    </message>
    <message>
        <source>The recipient address is not valid. Please recheck.</source>
        <translation>The recipient&apos;s address is not valid. Please check it.</translation>
    </message>
    <message>
        <source>Transaction creation failed!</source>
        <translation>The transaction could not be created.</translation>
    </message>
    <message>
        <source>A fee higher than %1 is considered an absurdly high fee.</source>
        <translation>A fee higher than %1 is considered too high.</translation>
    </message>
    <message>
        <source>Wallet unavailable.</source>
        <translation>The wallet is not available.</translation>
    </message>
    <message>
        <source>Invalid receiver&apos;s address.</source>
        <translation>The recipient&apos;s address is not valid.</translation>
    </message>
    <message>
        <source>Get asset id fail.</source>
        <translation>The asset ID could not be read.</translation>
    </message>
    <message>
        <source>Invalid asset id.</source>
        <translation>The asset ID is invalid.</translation>
    </message>
    <message>
        <source>Non-existent asset id.</source>
        <translation>There is no asset with this ID.</translation>
    </message>
    <message>
        <source>Amount out of range.</source>
        <translation>The amount is out of range.</translation>
    </message>
    <message>
        <source>Invalid asset amount.</source>
        <translation>The amount of the asset is invalid.</translation>
    </message>
    <message>
        <source>Invalid locked month (min: 1, max: 120).</source>
        <translation>Coins can be locked for 1 to 120 months.</translation>
    </message>
    <message>
        <source>Invalid remarks.</source>
        <translation>The memo is invalid.</translation>
    </message>
    <message>
        <source>Please enter the wallet passphrase with walletpassphrase first.</source>
        <translation>Please unlock the wallet first.</translation>
    </message>
    <message>
        <source>Peer-to-peer functionality missing or disabled.</source>
        <translation>The connection to the network is missing or disabled.</translation>
    </message>
    <message>
        <source>Insufficient KOVA funds.</source>
        <translation>You do not have enough KOVA.</translation>
    </message>
    <message>
        <source>Insufficient asset funds.</source>
        <translation>You do not have enough of this asset.</translation>
    </message>
    <message>
        <source>This asset transaction create fail!</source>
        <translation>The asset transaction could not be created.</translation>
    </message>
    <message>
        <source>The transaction was rejected! The transaction (partial) amount has been sealed.</source>
        <translation>The transaction was rejected! Its amount, or a part of it, has been sealed.</translation>
    </message>
</context>
<context>
    <name>SignVerifyMessageDialog</name>
    <message>
        <source>Input message</source>
        <translation>Enter the message</translation>
    </message>
    <message>
        <source>Input signature</source>
        <translation>Enter the signature</translation>
    </message>
</context>
<context>
    <name>TransactionDesc</name>
    <message numerus="yes">
        <source>Open for %n more block(s)</source>
        <translation>
            <numerusform>Open for %n more block</numerusform>
            <numerusform>Open for %n more blocks</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>, broadcast through %n node(s)</source>
        <translation>
            <numerusform>, broadcast through %n node</numerusform>
            <numerusform>, broadcast through %n nodes</numerusform>
        </translation>
    </message>
    <message numerus="yes">
        <source>matures in %n more block(s)</source>
        <translation>
            <numerusform>matures in %n more block</numerusform>
            <numerusform>matures in %n more blocks</numerusform>
        </translation>
    </message>
    <message>
        <source>Unlocked height</source>
        <translation>Unlock height</translation>
    </message>
    <message>
        <source>Comment</source>
        <translation>Memo</translation>
    </message>
    <message>
        <source>Application Dev Type</source>
        <translation>Developer Type</translation>
    </message>
    <message>
        <source>Personal</source>
        <translation>Person</translation>
    </message>
    <message>
        <source>Personal Name</source>
        <translation>Person&apos;s Name</translation>
    </message>
    <message>
        <source>Application Web URL</source>
        <translation>Official URL</translation>
    </message>
    <message>
        <source>Application Desc</source>
        <translation>Application Description</translation>
    </message>
    <message>
        <source>Manager Address</source>
        <translation>Admin Address</translation>
    </message>
    <message>
        <source>Asset Short Name</source>
        <translation>Short Name</translation>
    </message>
    <message>
        <source>Assets Unit</source>
        <translation>Unit</translation>
    </message>
    <message>
        <source>Assets Total Amount</source>
        <translation>Total Amount</translation>
    </message>
    <message>
        <source>Assets First Issue Amount</source>
        <translation>First Issue</translation>
    </message>
    <message>
        <source>Assets Actual Amount</source>
        <translation>First Issue without Candy</translation>
    </message>
    <message>
        <source>Assets Decimals</source>
        <translation>Decimals</translation>
    </message>
    <message>
        <source>Assets Desc</source>
        <translation>Description</translation>
    </message>
    <message>
        <source>Assets Remarks</source>
        <translation>Memo</translation>
    </message>
    <message>
        <source>Assets Destory</source>
        <translation>Can Be Destroyed</translation>
    </message>
    <message>
        <source>Pay Candy</source>
        <translation>Gives Candy</translation>
    </message>
    <message>
        <source>Assets Candy Amount</source>
        <translation>Amount of Candy</translation>
    </message>
    <message>
        <source>Assets Candy Expired</source>
        <translation>Months to Claim</translation>
    </message>
    <message>
        <source>Assets ID</source>
        <translation>Asset ID</translation>
    </message>
    <message>
        <source>Add Assets Remarks</source>
        <translation>Memo of the Additional Issue</translation>
    </message>
    <message>
        <source>Add Assets ID</source>
        <translation>ID of the Added Asset</translation>
    </message>
    <message>
        <source>Add Assets Amount</source>
        <translation>Added Amount</translation>
    </message>
    <message>
        <source>Get Candy Amount</source>
        <translation>Claimed Candy</translation>
    </message>
    <message>
        <source>Get Candy Address</source>
        <translation>Claiming Address</translation>
    </message>
    <message>
        <source>Candy Asset ID</source>
        <translation>Asset ID</translation>
    </message>
    <message numerus="yes">
        <source>for %n month(s) from the payment on</source>
        <translation>
            <numerusform>for %n month from the payment on</numerusform>
            <numerusform>for %n months from the payment on</numerusform>
        </translation>
    </message>
</context>
<context>
    <name>TransactionTableModel</name>
    <message numerus="yes">
        <source>Open for %n more block(s)</source>
        <translation>
            <numerusform>Open for %n more block</numerusform>
            <numerusform>Open for %n more blocks</numerusform>
        </translation>
    </message>
    <message>
        <source>First Distribute</source>
        <translation>First Issue</translation>
    </message>
    <message>
        <source>Add Distribute</source>
        <translation>Additional Issue</translation>
    </message>
    <message>
        <source>Locking</source>
        <translation>Locked</translation>
    </message>
    <message numerus="yes">
        <source> [locked %n month(s)]</source>
        <translation>
            <numerusform> [locked %n month]</numerusform>
            <numerusform> [locked %n months]</numerusform>
        </translation>
    </message>
    <message>
        <source>Destroyed</source>
        <translation>Destroyed</translation>
    </message>
</context>
<context>
    <name>UmbrixConfig</name>
    <message>
        <source>Ok</source>
        <translation>OK</translation>
    </message>
</context>
<context>
    <name>WalletModel</name>
    <message>
        <source>Used way too many inputs (&gt;%1) for this Quicklock transaction, fees could be huge.</source>
        <translation>This Quicklock transaction uses very many inputs (&gt;%1), so its fee could be huge.</translation>
    </message>
</context>
<context>
    <name>WalletView</name>
    <message>
        <source>Regist</source>
        <translation>Register</translation>
    </message>
    <message>
        <source>Regist Record</source>
        <translation>Registration History</translation>
    </message>
    <message>
        <source>Distribute</source>
        <translation>Issue</translation>
    </message>
    <message>
        <source>Distribute Record</source>
        <translation>Issue History</translation>
    </message>
    <message>
        <source>Browse applications regist</source>
        <translation>Browse registered applications</translation>
    </message>
    <message>
        <source>Browse Assets distribution</source>
        <translation>Browse issued assets</translation>
    </message>
    <message>
        <source>Browse Candy</source>
        <translation>Browse candy</translation>
    </message>
    <message>
        <source>Only display %1 recent record</source>
        <translation>Only the newest %1 records are shown</translation>
    </message>
</context>
<context>
    <name>kova-core</name>
    <message>
        <source>Loading banlist...</source>
        <translation>Loading the ban list...</translation>
    </message>
    <message>
        <source>Synchroning blockchain...</source>
        <translation>Synchronizing the block chain...</translation>
    </message>
    <message>
        <source>Can&apos;t mix while sync in progress.</source>
        <translation>Cannot mix until the wallet is synchronized.</translation>
    </message>
    <message>
        <source>ERROR! Failed to create automatic backup</source>
        <translation>ERROR! The automatic backup could not be made</translation>
    </message>
    <message>
        <source>WARNING! Failed to replenish keypool, please unlock your wallet to do so.</source>
        <translation>WARNING! The key pool could not be filled, please unlock your wallet for this</translation>
    </message>
    <message>
        <source>Found unconfirmed denominated outputs, will wait till they confirm to continue.</source>
        <translation>Waiting until the denominated outputs are confirmed.</translation>
    </message>
    <message>
        <source>Keypool ran out, please call keypoolrefill first</source>
        <translation>The key pool is empty. Please call keypoolrefill first</translation>
    </message>
    <message>
        <source>Submitted to masternode, waiting in queue %s</source>
        <translation>Submitted to the masternode, waiting in the queue %s</translation>
    </message>
    <message>
        <source>Submitted following entries to masternode: %u / %d</source>
        <translation>Entries submitted to the masternode: %u / %d</translation>
    </message>
    <message>
        <source>Submitted to masternode, waiting for more entries ( %u / %d ) %s</source>
        <translation>Submitted to the masternode, waiting for more entries (%u / %d) %s</translation>
    </message>
    <message>
        <source>Found enough users, signing ( waiting %s )</source>
        <translation>Found enough users, signing (waiting %s)</translation>
    </message>
    <message>
        <source>Masternode cache is empty, skipping payments and governance cache...</source>
        <translation>The masternode cache is empty, so the caches of payments and governance are skipped...</translation>
    </message>
    <message>
        <source>Incorrect or no genesis block found. Wrong datadir for network?</source>
        <translation>The genesis block is wrong or missing. Does the data directory belong to another network?</translation>
    </message>
    <message>
        <source>You need to rebuild the database using -reindex to go back to unpruned mode.  This will redownload the entire blockchain</source>
        <translation>You need to rebuild the database using -reindex to go back to unpruned mode. This downloads the whole block chain again</translation>
    </message>
    <message>
        <source>masternodeaddr option is deprecated. Please use masternode.conf to manage your remote masternodes.</source>
        <translation>The option masternodeaddr is no longer used. Please use masternode.conf to manage your remote masternodes.</translation>
    </message>
    <message>
        <source>Invalid masternodeprivkey. Please see documenation.</source>
        <translation>The masternodeprivkey is invalid. Please see the documentation.</translation>
    </message>
    <message>
        <source>Location of the auth cookie (default: data dir)</source>
        <translation>Location of the authentication cookie (default: the data directory)</translation>
    </message>
    <message>
        <source>Unable to sign spork message, wrong key?</source>
        <translation>The spork message could not be signed. Is the key wrong?</translation>
    </message>
    <message>
        <source>Rescans are not possible in pruned mode. You will need to use -reindex which will download the whole blockchain again.</source>
        <translation>Rescans are not possible in pruned mode. You need to use -reindex, which downloads the whole block chain again.</translation>
    </message>
    <message>
        <source>Prune configured below the minimum of %d MiB.  Please use a higher number.</source>
        <translation>Prune is configured below the minimum of %d MiB. Please use a higher number.</translation>
    </message>
    <message>
        <source>Zapping all transactions from wallet...</source>
        <translation>Deleting all transactions from the wallet...</translation>
    </message>
    <message>
        <source>Wallet needed to be rewritten: restart Kova Core to complete</source>
        <translation>The wallet had to be rewritten: restart Kova Core to complete this</translation>
    </message>
    <message>
        <source>Cannot write default address</source>
        <translation>The default address cannot be written</translation>
    </message>
    <message>
        <source>Error loading %s: You can&apos;t enable HD on a already existing non-HD wallet</source>
        <translation>Error loading %s: HD cannot be switched on for a wallet that exists already</translation>
    </message>
    <message>
        <source>Error loading %s: You can&apos;t disable HD on a already existing HD wallet</source>
        <translation>Error loading %s: HD cannot be switched off for a wallet that exists already</translation>
    </message>
    <message>
        <source>Prune: last wallet synchronisation goes beyond pruned data. You need to -reindex (download the whole blockchain again in case of pruned node)</source>
        <translation>Prune: The wallet was last synchronized before the pruned data. You need to use -reindex, which downloads the whole block chain again</translation>
    </message>
    <message>
        <source>Make sure to encrypt your wallet and delete all non-encrypted backups after you verified that wallet works!</source>
        <translation>Make sure to encrypt your wallet, and to delete all unencrypted backups once you have seen that it works!</translation>
    </message>
    <message>
        <source>Analyzing transactions,please wait...</source>
        <translation>Analyzing transactions, please wait...</translation>
    </message>
    <message>
        <source>Invalid locked month (min: 0, max: 120)</source>
        <translation>Coins can be locked for 0 to 120 months.</translation>
    </message>
    <message>
        <source>Unable to locate enough Mixwell denominated funds for this transaction.</source>
        <translation>There are not enough funds for this transaction that Mixwell has denominated.</translation>
    </message>
    <message>
        <source>Unable to locate enough Mixwell non-denominated funds for this transaction that are not equal 1000 KOVA.</source>
        <translation>There are not enough funds for this transaction that Mixwell has not denominated and that are not equal to 1000 KOVA.</translation>
    </message>
    <message>
        <source>Unable to locate enough funds for this transaction that are not equal 1000 KOVA.</source>
        <translation>There are not enough funds for this transaction that are not equal to 1000 KOVA.</translation>
    </message>
    <message>
        <source>Reach the current change limit,please try again later.</source>
        <translation>The present limit of change has been reached. Please try again later.</translation>
    </message>
    <message>
        <source>Please transfer at least 0.01 KOVA to address(%s).</source>
        <translation>Please send at least 0.01 KOVA to the address %s.</translation>
    </message>
    <message>
        <source>Transaction reserver is too large</source>
        <translation>The additional data of the transaction is too large</translation>
    </message>
    <message>
        <source>Cannot get admin address</source>
        <translation>The admin address could not be read</translation>
    </message>
    <message>
        <source>Cannot get app info by app id</source>
        <translation>There is no application with this ID</translation>
    </message>
    <message>
        <source>Register app need 1 admin only</source>
        <translation>An application must have exactly one admin</translation>
    </message>
    <message>
        <source>Cannot get asset info by asset id</source>
        <translation>There is no asset with this ID</translation>
    </message>
    <message>
        <source>Get candy information failed</source>
        <translation>The candy could not be read</translation>
    </message>
    <message>
        <source>Asset transfer transaction can use locked function only</source>
        <translation>Only a transfer of assets can be locked</translation>
    </message>
    <message>
        <source>Please transfer at least 0.01 KOVA to wallet.</source>
        <translation>Please send at least 0.01 KOVA to this wallet.</translation>
    </message>
    <message>
        <source>Insufficient asset funds.</source>
        <translation>You do not have enough of this asset.</translation>
    </message>
    <message>
        <source>Reach the current asset change limit,please try again later.</source>
        <translation>The present limit of change in assets has been reached. Please try again later.</translation>
    </message>
    <message>
        <source>Issue asset need 1 admin only</source>
        <translation>An asset must have exactly one admin</translation>
    </message>
    <message>
        <source>Wasn&apos;t able to create wallet backup folder %s!</source>
        <translation>The folder %s for wallet backups could not be created!</translation>
    </message>
    <message>
        <source>Wallet is locked, can&apos;t replenish keypool! Automatic backups and mixing are disabled, please unlock your wallet to replenish keypool.</source>
        <translation>The wallet is locked, so the key pool cannot be filled! Automatic backups and mixing are disabled. Please unlock your wallet to fill the key pool.</translation>
    </message>
</context>
</TS>
