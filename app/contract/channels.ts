// Every request channel with its argument and its answer, and every push channel with its payload.
// Handlers, the page API and the pages take their types from here.
import type { DamagedFile, KeptItems, KeptKey } from "./kept-items.js";
import type { Chain } from "./networks.js";
import type {
  AppPaths,
  DiscoveredPlugin,
  Failure,
  FileDialogOptions,
  FileDialogResult,
  PasswordRefusal,
  PluginEntry,
  UpdaterEvent,
  UpdaterStatus,
  VaultCacheAnswer,
  VaultTakeResult,
  WalletEntry,
  WalletLists,
} from "./records/application.js";
import type {
  AddressCheck,
  BitcoinBalance,
  BitcoinHistoryRow,
  BitcoinNetwork,
  BitcoinState,
  FeeTiers,
  PendingHistoryRow,
  ReceiveAddress,
  SendPlanPreview,
  SendRequest,
  SendResult,
  ProbedServers,
} from "./records/bitcoin.js";
import type {
  BridgeDepositAnswer,
  BridgeDepositRequest,
  BridgeDepositTarget,
  BridgeFeeView,
  BridgeGasEstimate,
  BridgeRefusal,
  BridgeStepEvent,
  OwnBridgeDepositRequest,
} from "./records/bridge-deposit.js";
import type {
  ConfigurationChange,
  FoundWallet,
  KnownWalletAddress,
  ServerAddress,
  WindowConfiguration,
} from "./records/configuration.js";
import type {
  ContactFields,
  ContactList,
  ContactRecord,
  ContactsExportAnswer,
  ImportOptions,
  ImportPreviewAnswer,
  ImportResult,
} from "./records/contacts.js";
import type {
  DepositAccount,
  DirectDepositAnswer,
  DirectDepositStatus,
} from "./records/direct-deposit.js";
import type {
  AccountEntry,
  AccountView,
  AddressVerdict,
  BalanceSnapshot,
  EnsResolution,
  EthSendPreview,
  EthSendRequest,
  EthSendResult,
  EthereumHistory,
  EthereumNetwork,
  EthereumState,
  EthereumToken,
  FeeLadderView,
  Monogram,
  TokenMetadata,
} from "./records/ethereum.js";
import type {
  ActiveGroup,
  GroupDeletion,
  GroupListEntry,
  GroupPasswordChange,
  GroupRefusal,
  GroupStatus,
  MemberTarget,
  MemberWallet,
  OwnPasswordCheck,
} from "./records/groups.js";
import type {
  PossibleOtherSwap,
  PossibleSwap,
  SwapAcceptance,
  SwapOffer,
  SwapOfferRequest,
} from "./records/ionic-swap.js";
import type {
  LargestPayment,
  MoneroKeys,
  MoneroRpcFailure,
  MoneroStartAnswer,
  MoneroStartOptions,
  MoneroState,
  OpenedMoneroWallet,
} from "./records/monero.js";
import type { NotesFailure, NotesStatus, OwnNote, SharedNote } from "./records/notes.js";
import type { GenerateWallet, RestoreWallet, SeedForDisplay } from "./records/phrase-wallet.js";
import type { FetchedPrice, PriceSnapshot, TickerPrices } from "./records/prices.js";
import type {
  SwapOrderName,
  SwapPayBeginAnswer,
  SwapPayEnd,
  SwapPayEndAnswer,
  SwapPayRecord,
} from "./records/swap-payments.js";
import type {
  BridgeAsset,
  CoinIconAnswer,
  ExchangeCurrencies,
  ExolixEstimateRequest,
  ExolixOrderRequest,
  FirstQuotes,
  PayPreflightRequest,
  ProviderOrderRequest,
  ProviderStatusRequest,
  QuotesAnswer,
  QuotesRequest,
  SwapAnswer,
  SwapProviderEntry,
} from "./records/swap-requests.js";
import type { PayVerdict } from "./records/swap.js";
import type { WcPairing, WcSessionSummary } from "./records/wallet-connect.js";
import type { JsonRpcReply, WalletRpcRequest } from "./records/wallet-program.js";
import type {
  AliasAnswer,
  AliasRewardAnswer,
  CompanionState,
  NodeInfoAnswer,
  RescanProgress,
  SimplewalletStartAnswer,
  SimplewalletStartOptions,
  SimplewalletState,
  KeyPower,
  ZanoRpcFailure,
} from "./records/zano.js";

interface Request<Argument, Answer> {
  argument: Argument;
  answer: Answer;
}

export interface RequestChannels {
  "app:getPaths": Request<void, AppPaths>;
  "app:getVersion": Request<void, string>;
  "app:relaunch": Request<void, void>;
  "app:showNetworkSelector": Request<void, { ok: true }>;
  "app:showGetStarted": Request<void, { ok: true }>;
  "app:openChain": Request<
    { selectedChain: string; walletFile?: string },
    { ok: true; selectedChain: Chain }
  >;
  "app:listAllWallets": Request<void, WalletLists>;
  /** Await it before calling another network's page object. */
  "app:loadNetwork": Request<{ chain: Chain }, void>;

  "config:get": Request<void, WindowConfiguration>;
  "config:set": Request<ConfigurationChange, WindowConfiguration>;
  /** Tries to read the settings again, and returns the path of their file if that fails, or "". */
  "config:findUnread": Request<void, string>;

  "kept:read": Request<void, KeptItems>;
  /** Resolves once the text is on the disk. */
  "kept:write": Request<{ key: KeptKey; text: string }, void>;
  /** Copies what the entry holds now to another file, and returns its path. */
  "kept:copy": Request<{ key: KeptKey }, string>;
  /** The damaged files that were found since the last answer. */
  "kept:takeDamaged": Request<void, DamagedFile[]>;

  "wallet:verifyPassword": Request<
    {
      walletFile: string;
      password: string;
      /** False checks without opening a grant. */ authorize?: boolean;
    },
    { ok: true } | PasswordRefusal
  >;
  "wallet:forgetPassword": Request<void, { ok: true }>;
  "wallet:clearAuthorization": Request<void, { ok: true }>;
  "wallet:qr": Request<{ text: string }, { ok: true; dataUrl: string } | Failure>;
  "wallet:fileExists": Request<string, boolean>;
  "wallets:knownAddresses": Request<void, KnownWalletAddress[]>;
  /** Whether a wallet that was opened since the start receives there. */
  "wallets:isOwnAddress": Request<{ chain: Chain; address: string }, boolean>;
  /** The user's Zano wallet with this address, which may be deleted. Null if none is known. */
  "wallets:findZanoWallet": Request<string, FoundWallet | null>;

  "session:cache": Request<
    { chain: Chain; walletFile: string; password: string },
    VaultCacheAnswer
  >;
  "session:take": Request<{ chain: Chain; walletFile: string }, VaultTakeResult>;
  "session:evict": Request<{ chain: Chain; walletFile: string }, { ok: true }>;
  "session:clear": Request<void, { ok: true }>;

  "groups:list": Request<void, { ok: true; groups: GroupListEntry[] }>;
  "groups:status": Request<void, GroupStatus>;
  "groups:create": Request<{ name: string; password: string }, GroupStatus | GroupRefusal>;
  "groups:unlock": Request<{ file: string; password: string }, GroupStatus | GroupRefusal>;
  /** Takes what was typed for a wallet, which may be the master password of any group. */
  "groups:unlockFor": Request<MemberWallet, GroupStatus | GroupRefusal>;
  "groups:lock": Request<void, { ok: true }>;
  "groups:addMember": Request<MemberWallet, (ActiveGroup & { verifyNote?: string }) | GroupRefusal>;
  /** Tells the unlocked group which password has just opened a wallet. */
  "groups:updateMember": Request<MemberWallet, { ok: true; updated: boolean } | GroupRefusal>;
  /** Takes the own password of a wallet in the unlocked group, or the master password. */
  "groups:checkOwnPassword": Request<MemberWallet, OwnPasswordCheck | GroupRefusal>;
  "groups:removeMember": Request<MemberTarget, GroupStatus | GroupRefusal>;
  "groups:rename": Request<{ name: string }, GroupStatus | GroupRefusal>;
  "groups:changePassword": Request<
    { currentPassword: string; newPassword: string },
    GroupPasswordChange | GroupRefusal
  >;
  "groups:delete": Request<{ file: string }, GroupDeletion | GroupRefusal>;

  "contacts:list": Request<void, ContactList>;
  "contacts:add": Request<Partial<ContactFields>, ContactRecord>;
  "contacts:update": Request<{ id: string; patch?: Partial<ContactFields> }, ContactRecord>;
  "contacts:remove": Request<string, { ok: boolean }>;
  "contacts:settleDeletions": Request<{ keys: string[]; isWanted: boolean }, void>;
  "contacts:export": Request<void, ContactsExportAnswer>;
  "contacts:importPreview": Request<void, ImportPreviewAnswer>;
  "contacts:importCommit": Request<ImportOptions, ({ ok: true } & ImportResult) | Failure>;

  "notes:status": Request<{ walletFile: string }, NotesStatus | Failure>;
  "notes:enable": Request<
    { walletFile: string; password: string; author: string },
    { ok: true; author: string; deviceId: string; walletKey: string } | NotesFailure
  >;
  "notes:disable": Request<{ walletFile: string }, { ok: true } | NotesFailure>;
  "notes:setContactsSync": Request<
    { walletFile: string; enabled: boolean },
    { ok: true; contactsSync: boolean } | NotesFailure
  >;
  "notes:unlockDerive": Request<
    { walletFile: string; password: string },
    { ok: true } | NotesFailure
  >;
  "notes:push": Request<
    { walletFile: string; notes: OwnNote[] },
    { ok: true; cursor: number } | NotesFailure
  >;
  "notes:pushContacts": Request<
    { walletFile: string },
    { ok: true; pushed: number; remaining: number } | NotesFailure
  >;
  /** Continues from the cursor and the last record of the previous answer. */
  "notes:pull": Request<
    { walletFile: string; since: number; lastRecord: string },
    | {
        ok: true;
        records: SharedNote[];
        cursor: number;
        lastRecord: string;
        contactsChanged: number;
      }
    | NotesFailure
  >;
  /** Without a wallet, the keys of all wallets are forgotten. */
  "notes:lock": Request<{ walletFile?: string } | undefined, { ok: true }>;

  "camera:access": Request<void, { ok: true; status: string } | Failure>;
  "camera:open-settings": Request<void, { ok: true } | Failure>;
  "dialog:openFile": Request<FileDialogOptions | undefined, FileDialogResult>;
  "dialog:revealWalletsDir": Request<{ chain: Chain }, string>;
  "dialog:saveWallet": Request<void, string | null>;

  "crash:report": Request<unknown, { ok: true }>;

  "updater:status": Request<void, UpdaterStatus>;
  "updater:check": Request<void, { ok: true } | { ok: false; reason?: string; error?: string }>;
  /** Unpacks the downloaded version, which can take a while. The running one stays the one to start. */
  "updater:prepare": Request<void, { ok: true } | Failure>;
  "updater:applyAndRestart": Request<void, { ok: true } | Failure>;

  "plugin:list": Request<void, PluginEntry[]>;
  "plugin:listAll": Request<void, DiscoveredPlugin[]>;
  "plugin:setEnabled": Request<
    { name: string; enabled: boolean },
    { name: string; enabled: boolean; requiresRestart: true }
  >;
  "plugin:revealFolder": Request<void, void>;
  /** The only channel with several arguments: a plug-in's channel, then whatever it takes. */
  "plugin:invoke": Request<unknown, unknown>;

  "zano:listWallets": Request<void, WalletEntry[]>;
  "simplewallet:resolveExe": Request<
    void,
    | { resolved: string; candidates: string[] }
    /** `advice` says which folder to allow in an antivirus program. */
    | { resolved: null; candidates: string[]; advice: string }
  >;
  "simplewallet:chooseExe": Request<void, { path?: string }>;
  "simplewallet:start": Request<SimplewalletStartOptions, SimplewalletStartAnswer>;
  "simplewallet:stop": Request<void, { ok: true }>;
  "simplewallet:state": Request<void, SimplewalletState>;
  "wallet:prewarm": Request<{ walletFile?: string; simplewalletExePath?: string }, { ok: true }>;
  "wallet:suggestNewWalletPath": Request<string, string>;
  /** Returns the name of the file that the wallet was in, if it was saved as another one since. */
  "wallet:findLostName": Request<string, string | null>;
  /** Returns where a wallet is whose file is missing, if the application still has it. */
  "wallet:findMissing": Request<string, string | null>;
  "wallet:generate": Request<
    { walletFile: string; password: string },
    { ok: true; output: string }
  >;
  "wallet:restore": Request<
    { walletFile: string; password: string; seedPhrase: string; seedPassphrase?: string },
    { ok: true; output: string }
  >;
  "wallet:rescan": Request<
    { walletFile?: string; password: string; daemonAddress?: string },
    { ok: true; output: string }
  >;
  "wallet:showSeed": Request<
    {
      walletFile: string;
      password: string;
      seedProtectionPassword?: string;
      daemonAddress?: string;
    },
    { ok: true; output: string }
  >;
  "wallet:showKeys": Request<
    { walletFile: string; password: string; power: KeyPower; daemonAddress?: string },
    { ok: true; secret: string; public: string }
  >;
  "wallet:rpc": Request<WalletRpcRequest, { ok: true; data: JsonRpcReply } | ZanoRpcFailure>;
  /** Throws when the open wallet's node is unreachable. */
  "wallet:checkNode": Request<void, void>;
  "daemon:getinfo": Request<{ daemonAddress?: string } | undefined, NodeInfoAnswer>;
  "daemon:resolveAlias": Request<string, AliasAnswer>;
  "daemon:getAliasReward": Request<string, AliasRewardAnswer>;
  "daemon:getAliasByAddress": Request<string, { ok: true; aliases: string[] } | Failure>;
  "price:zano": Request<void, PriceSnapshot | null>;
  "price:tickers": Request<string[], TickerPrices>;
  "price:market": Request<string, FetchedPrice | null>;
  "companion:getState": Request<void, CompanionState>;
  "companion:setEnabled": Request<{ enabled: boolean }, CompanionState | Failure>;
  "companion:regenerateSecret": Request<void, CompanionState>;
  "companion:copySecret": Request<void, { ok: true } | Failure>;

  /** Call it before a wallet is asked to pay an order. */
  "swap:payBegin": Request<SwapOrderName, SwapPayBeginAnswer>;
  "swap:payEnd": Request<SwapPayEnd, SwapPayEndAnswer>;
  /** Null while the records can't be read; then no order may be treated as unpaid. */
  "swap:payRecords": Request<void, SwapPayRecord[] | null>;
  /** Returns the uuid of the deposit to the bridge that a run has recorded, or "". */
  "swap:payFindDeposit": Request<{ runId: string }, string>;
  /** Whether there is a proxy to ask. */
  "extswap:enabled": Request<void, boolean>;
  "extswap:currencies": Request<
    { /** Fetches them again, even within a day. */ force?: boolean } | undefined,
    ExchangeCurrencies
  >;
  "extswap:estimate": Request<ExolixEstimateRequest, SwapAnswer<object>>;
  "extswap:create": Request<ExolixOrderRequest, object>;
  "extswap:track": Request<string | { id: string }, object>;

  "swap2:providers": Request<void, SwapAnswer<{ providers: SwapProviderEntry[] }>>;
  "swap2:bridgeAssets": Request<void, SwapAnswer<{ assets: BridgeAsset[] }>>;
  "swap2:quotes": Request<QuotesRequest, SwapAnswer<QuotesAnswer>>;
  /** Returns an unchecked `SwapOrderReply`, as `swap2:status` does: `typedSwapReply` makes it safe to use. */
  "swap2:create": Request<ProviderOrderRequest, SwapAnswer<object>>;
  "swap2:status": Request<ProviderStatusRequest, SwapAnswer<object>>;
  "swap2:payPreflight": Request<PayPreflightRequest, SwapAnswer<PayVerdict>>;
  /** The most that a deposit's transactions can need. */
  "bridge:gasEstimate": Request<void, BridgeGasEstimate>;

  /** Takes a coin's symbol. */
  "zavar:coinIcon": Request<string | { key: string }, CoinIconAnswer>;
  "swap:possibleSwaps": Request<void, PossibleSwap[]>;
  "swap:possibleOtherSwaps": Request<void, PossibleOtherSwap[]>;
  /** Asks for an offer for a pair with qUSD. */
  "swap:requestOffer": Request<SwapOfferRequest, SwapOffer>;
  /** Asks for an offer for any other pair. */
  "swap:requestOtherOffer": Request<SwapOfferRequest, SwapOffer>;
  /** Returns the transaction's id. An error is marked when the swap may have gone through. */
  "swap:acceptOffer": Request<SwapAcceptance, unknown>;
  "swap:botAddress": Request<void, string>;

  "wc:status": Request<void, SwapAnswer<WcSessionSummary>>;
  "wc:connect": Request<void, SwapAnswer<WcPairing>>;
  "wc:disconnect": Request<void, SwapAnswer<void>>;
  /** Sent when the page leaves its wallet. A deposit under way keeps its connection until it ends. */
  "wc:endPairing": Request<void, SwapAnswer<void>>;
  /** Resolves once the deposit went through or its outcome is unknown. An outside wallet signs it. */
  "wc:bridgeDeposit": Request<BridgeDepositRequest, BridgeDepositAnswer>;
  /** Without an id, cancels the current deposit. */
  "wc:bridgeCancel": Request<{ runId?: string } | undefined, { ok: true }>;

  /** Reads only the configuration. */
  "zavarDd:status": Request<
    { zanoAddress?: string } | undefined,
    { ok: true; data: DirectDepositStatus }
  >;
  "zavarDd:enable": Request<
    { zanoAddress: string; /** The account's name at the partner. */ label?: string },
    DirectDepositAnswer<DepositAccount>
  >;
  "zavarDd:disable": Request<void, DirectDepositAnswer>;
  /** Returns the partner's own record of the account, with its latest conversions. */
  "zavarDd:refresh": Request<{ zanoAddress: string }, DirectDepositAnswer<Record<string, unknown>>>;
  "zavarDd:expectDeposit": Request<{ zanoAddress: string }, DirectDepositAnswer>;
  "zavarDd:health": Request<void, { ok: true; data: { up: boolean } }>;

  "btc:state": Request<void, BitcoinState>;
  "btc:listWallets": Request<void, WalletEntry[]>;
  "btc:generate": Request<GenerateWallet, { ok: true; walletFile: string }>;
  "btc:restore": Request<RestoreWallet, { ok: true; walletFile: string }>;
  /** Without a file, opens the wallet that was open last. */
  "btc:open": Request<
    { walletFile?: string; password: string },
    { ok: true; walletFile: string; network: BitcoinNetwork; state: BitcoinState }
  >;
  "btc:close": Request<void, { ok: true }>;
  "btc:balance": Request<void, { ok: true; balance: BitcoinBalance }>;
  "btc:history": Request<void, { ok: true; items: (BitcoinHistoryRow | PendingHistoryRow)[] }>;
  "btc:getReceiveAddress": Request<void, { ok: true } & ReceiveAddress>;
  "btc:validateAddress": Request<{ address: string }, AddressCheck>;
  "btc:estimateFee": Request<void, { ok: true; tiers: FeeTiers }>;
  "btc:estimateSweep": Request<
    { feeRateSatPerVb: number },
    { ok: true; totalSat: string; feeSat: string }
  >;
  "btc:prepareSend": Request<SendRequest, { ok: true } & SendPlanPreview>;
  "btc:send": Request<
    {
      planId: string;
      /** The fee that the user accepted, for a plan with warnings. */ acknowledgedFeeSat?: string;
    },
    { ok: true } & SendResult
  >;
  "btc:dismissFailedSend": Request<{ txid: string }, { ok: true }>;
  "btc:giveUpSend": Request<{ txid: string }, { ok: true }>;
  "btc:hideGivenUpSend": Request<{ txid: string }, { ok: true }>;
  "btc:dismissRecordsNotice": Request<void, { ok: true }>;
  /** Without a file, returns the open wallet's phrase, which requires a recently confirmed password. */
  "btc:showSeed": Request<
    { walletFile: string; password: string } | undefined,
    { ok: true } & SeedForDisplay
  >;
  "btc:probeEndpoints": Request<
    { servers?: ServerAddress[] } | undefined,
    { ok: true } & ProbedServers
  >;

  "eth:state": Request<void, EthereumState>;
  "eth:listWallets": Request<void, WalletEntry[]>;
  "eth:generate": Request<GenerateWallet, { ok: true; walletFile: string; address: string }>;
  "eth:restore": Request<RestoreWallet, { ok: true; walletFile: string; address: string }>;
  /** Without a file, opens the wallet that was open last. */
  "eth:open": Request<
    { walletFile?: string; password: string },
    {
      ok: true;
      walletFile: string;
      network: EthereumNetwork;
      address: string;
      state: EthereumState;
    }
  >;
  "eth:close": Request<void, { ok: true }>;
  "eth:accounts": Request<void, { ok: true; accounts: AccountView[]; activeIndex: number }>;
  "eth:selectAccount": Request<{ index: number }, { ok: true; address: string; index: number }>;
  "eth:addAccount": Request<{ label?: string }, { ok: true; account: AccountEntry }>;
  "eth:renameAccount": Request<
    { index: number; label: string },
    { ok: true; index: number; label: string }
  >;
  /** Reads the balances again; null when the account changed meanwhile. */
  "eth:balances": Request<
    void,
    { ok: true; balance: (BalanceSnapshot & { accountIndex: number }) | null }
  >;
  "eth:history": Request<void, { ok: true } & EthereumHistory>;
  /** Null if that can't be told now. */
  "eth:hasReceived": Request<void, { ok: true; hasReceived: boolean | null }>;
  "eth:receiveAddress": Request<
    void,
    { ok: true; address: string; path: string; accountIndex: number }
  >;
  "eth:validateAddress": Request<{ address: string }, AddressVerdict>;
  "eth:resolveEns": Request<{ name: string }, { ok: true } & EnsResolution>;
  "eth:estimateFee": Request<void, { ok: true; tiers: FeeLadderView }>;
  /** What a payment to this address will probably use, whatever its amount. */
  "eth:estimateGas": Request<
    Pick<EthSendRequest, "toAddress" | "tokenAddress">,
    { ok: true; expectedGas: string } & Pick<EthSendPreview, "createsAccount">
  >;
  "eth:prepareSend": Request<EthSendRequest, { ok: true } & EthSendPreview>;
  "eth:send": Request<
    {
      planId: string;
      /** True only after the user agreed to an unusual fee. */ feeAcknowledged?: boolean;
    },
    { ok: true } & EthSendResult
  >;
  "eth:noticeSeen": Request<{ id: string }, { ok: true }>;
  /** Without a file, returns the open wallet's phrase, which requires a recently confirmed password. */
  "eth:showSeed": Request<
    { walletFile: string; password: string } | undefined,
    { ok: true } & SeedForDisplay
  >;
  "eth:tokenMeta": Request<{ address: string }, { ok: true } & TokenMetadata>;
  /** Reads what the active account holds of any tokens, in their order. Null where a contract gave no answer. */
  "eth:tokenBalances": Request<{ addresses: string[] }, { ok: true; balances: (string | null)[] }>;
  /** Also shows a hidden token again. */
  "eth:addToken": Request<
    { address: string },
    { ok: true; token: EthereumToken & { network: EthereumNetwork } }
  >;
  "eth:hideToken": Request<{ address: string }, { ok: true }>;
  /** Only for tokens that the user has added. */
  "eth:removeToken": Request<{ address: string }, { ok: true }>;
  "eth:tokenIcon": Request<
    { address: string; symbol: string },
    { ok: true; dataUrl: string | null; monogram: Monogram }
  >;
  /** Checks a deposit and keeps its fee quote, whose id the deposit then has to give. */
  "eth:bridgePrepare": Request<
    BridgeDepositTarget,
    { ok: true; data: BridgeFeeView } | BridgeRefusal
  >;
  /** Like `wc:bridgeDeposit`, but signed by the open wallet. */
  "eth:bridgeDeposit": Request<OwnBridgeDepositRequest, BridgeDepositAnswer>;
  "eth:bridgeCancel": Request<{ runId?: string } | undefined, { ok: true }>;

  "monero:resolveExe": Request<void, { resolved: string | null; candidates: string[] }>;
  "monero:start": Request<MoneroStartOptions | undefined, MoneroStartAnswer>;
  "monero:stop": Request<void, { ok: true }>;
  "monero:state": Request<void, MoneroState>;
  "monero:rpc": Request<WalletRpcRequest, { ok: true; data: JsonRpcReply } | MoneroRpcFailure>;
  "monero:largestPayment": Request<{ accountIndex: number }, LargestPayment>;
  "monero:createWallet": Request<
    { password: string; filename?: string; language?: string },
    OpenedMoneroWallet
  >;
  "monero:restoreWallet": Request<
    {
      password: string;
      seed: string;
      filename?: string;
      seedOffset?: string;
      restoreHeight?: number;
      language?: string;
    },
    OpenedMoneroWallet
  >;
  /** Without a name or a file, opens the wallet that was open last. */
  "monero:openWallet": Request<
    { password: string; filename?: string; walletFile?: string },
    OpenedMoneroWallet
  >;
  "monero:closeWallet": Request<void, { ok: true; data: JsonRpcReply }>;
  "monero:rescan": Request<
    { password: string; restoreHeight: number },
    { ok: true; stillRunning?: true } | Failure
  >;
  "monero:showSeed": Request<
    void,
    { ok: true; seed: string; restoreHeight: string; data: JsonRpcReply }
  >;
  "monero:showKeys": Request<void, { ok: true } & MoneroKeys>;
  "monero:getinfo": Request<
    { daemonAddress?: string } | undefined,
    {
      ok: boolean;
      height?: number;
      /** The node is still reading the chain itself. */
      isSyncing?: true;
      status?: string;
      error?: string;
      /** What to tell the user if the node can't be reached because of this computer's date. */
      wrongDate?: string;
      ofTestNetwork?: true;
    }
  >;
  "monero:listWallets": Request<void, WalletEntry[]>;
  "monero:saveWalletDialog": Request<void, string | null>;
}

export interface PushChannels {
  "config:changed": WindowConfiguration;
  "simplewallet:state": SimplewalletState;
  "wallet:rescanProgress": RescanProgress;
  "updater:event": UpdaterEvent;
  "btc:state": BitcoinState;
  "eth:state": EthereumState;
  "eth:bridgeStep": BridgeStepEvent;
  "wc:step": BridgeStepEvent;
  "monero:state": MoneroState;
  "wc:session": WcSessionSummary;
  "swap2:firstQuotes": FirstQuotes;
}

export type RequestChannel = keyof RequestChannels;
export type Argument<C extends RequestChannel> = RequestChannels[C]["argument"];
export type Answer<C extends RequestChannel> = RequestChannels[C]["answer"];
export type PushChannel = keyof PushChannels;
