// What a page can do: the methods of its six API objects, each with the channel behind it. The
// types of `channels.ts` make the page's types from this table.
import type { Answer, Argument, PushChannel, PushChannels, RequestChannel } from "./channels.js";

/** In place of field names: the method takes one argument and sends it as it is. */
const given = true;

/**
 * A request to the main process, which takes at most one argument. If fields are listed, the method's arguments become
 * the values of a record with these fields. A record in their place is sent as it is.
 */
export type RequestMethod =
  | readonly [channel: RequestChannel, ...fields: string[]]
  | readonly [channel: RequestChannel, argument: typeof given | Readonly<Record<string, string>>];

export type Method =
  | RequestMethod
  /** A subscription. The label names it in a crash report where the method's own name would be unclear. */
  | { readonly on: PushChannel; readonly label?: string }
  /** A request to a plug-in: its channel behind this prefix, then whatever the plug-in takes. */
  | { readonly plugin: string }
  /** Sent without waiting for the answer. */
  | { readonly post: RequestChannel };

export const methods = {
  zano: {
    getPaths: ["app:getPaths"],
    appGetVersion: ["app:getVersion"],
    appRelaunch: ["app:relaunch"],
    showNetworkSelector: ["app:showNetworkSelector"],
    showGetStarted: ["app:showGetStarted"],
    openChain: ["app:openChain", "selectedChain", "walletFile"],
    listAllWallets: ["app:listAllWallets"],
    loadNetwork: ["app:loadNetwork", "chain"],

    configGet: ["config:get"],
    configSet: ["config:set", given],
    configFindUnread: ["config:findUnread"],

    keptRead: ["kept:read"],
    keptWrite: ["kept:write", "key", "text"],
    keptCopy: ["kept:copy", "key"],
    keptTakeDamaged: ["kept:takeDamaged"],

    daemonGetinfo: ["daemon:getinfo", given],
    priceZano: ["price:zano"],
    priceTickers: ["price:tickers", given],
    priceMarket: ["price:market", given],
    resolveAlias: ["daemon:resolveAlias", given],
    getAliasReward: ["daemon:getAliasReward", given],
    getAliasByAddress: ["daemon:getAliasByAddress", given],

    contactsList: ["contacts:list"],
    contactsAdd: ["contacts:add", given],
    contactsUpdate: ["contacts:update", "id", "patch"],
    contactsRemove: ["contacts:remove", given],
    contactsSettleDeletions: ["contacts:settleDeletions", "keys", "isWanted"],
    contactsExport: ["contacts:export"],
    contactsImportPreview: ["contacts:importPreview"],
    contactsImportCommit: ["contacts:importCommit", given],
    walletsKnownAddresses: ["wallets:knownAddresses"],
    walletsIsOwnAddress: ["wallets:isOwnAddress", "chain", "address"],
    walletsFindZanoWallet: ["wallets:findZanoWallet", given],

    simplewalletResolveExe: ["simplewallet:resolveExe"],
    simplewalletChooseExe: ["simplewallet:chooseExe"],
    simplewalletStart: ["simplewallet:start", given],
    simplewalletStop: ["simplewallet:stop"],
    simplewalletState: ["simplewallet:state"],
    suggestNewWalletPath: ["wallet:suggestNewWalletPath", given],
    findLostWalletName: ["wallet:findLostName", given],
    findMissingWallet: ["wallet:findMissing", given],
    walletFileExists: ["wallet:fileExists", given],
    listWallets: ["zano:listWallets"],
    walletPrewarm: ["wallet:prewarm", given],
    walletGenerate: ["wallet:generate", given],
    walletRestore: ["wallet:restore", given],
    walletRescan: ["wallet:rescan", given],
    walletShowSeed: ["wallet:showSeed", given],
    walletShowKeys: ["wallet:showKeys", given],
    walletRpc: ["wallet:rpc", given],
    walletCheckNode: ["wallet:checkNode"],
    walletQr: ["wallet:qr", "text"],

    cameraAccess: ["camera:access"],
    openCameraSettings: ["camera:open-settings"],

    sessionVerify: ["wallet:verifyPassword", given],
    sessionForget: ["wallet:forgetPassword"],
    sessionClearAuthorization: ["wallet:clearAuthorization"],

    sessionCache: ["session:cache", given],
    sessionTake: ["session:take", given],
    sessionEvict: ["session:evict", given],
    sessionClearVault: ["session:clear"],

    groupsList: ["groups:list"],
    groupsStatus: ["groups:status"],
    groupsCreate: ["groups:create", given],
    groupsUnlock: ["groups:unlock", given],
    groupsUnlockFor: ["groups:unlockFor", given],
    groupsLock: ["groups:lock"],
    groupsAddMember: ["groups:addMember", given],
    groupsUpdateMember: ["groups:updateMember", given],
    groupsCheckOwnPassword: ["groups:checkOwnPassword", given],
    groupsRemoveMember: ["groups:removeMember", given],
    groupsRename: ["groups:rename", given],
    groupsChangePassword: ["groups:changePassword", given],
    groupsDelete: ["groups:delete", given],

    notesStatus: ["notes:status", given],
    notesEnable: ["notes:enable", given],
    notesDisable: ["notes:disable", given],
    notesSetContactsSync: ["notes:setContactsSync", given],
    notesUnlockDerive: ["notes:unlockDerive", given],
    notesPush: ["notes:push", given],
    notesPushContacts: ["notes:pushContacts", given],
    notesPull: ["notes:pull", given],
    notesLock: ["notes:lock", given],

    companionGetState: ["companion:getState"],
    companionSetEnabled: ["companion:setEnabled", "enabled"],
    companionRegenerate: ["companion:regenerateSecret"],
    companionCopySecret: ["companion:copySecret"],

    openFileDialog: ["dialog:openFile", given],
    saveWalletDialog: ["dialog:saveWallet"],
    revealWalletsFolder: ["dialog:revealWalletsDir", { chain: "zano" }],

    swapPossibleSwaps: ["swap:possibleSwaps"],
    swapPossibleOtherSwaps: ["swap:possibleOtherSwaps"],
    swapRequestOffer: ["swap:requestOffer", given],
    swapRequestOtherOffer: ["swap:requestOtherOffer", given],
    swapAcceptOffer: ["swap:acceptOffer", given],
    swapBotAddress: ["swap:botAddress"],
    swapPayBegin: ["swap:payBegin", given],
    swapPayEnd: ["swap:payEnd", given],
    swapPayRecords: ["swap:payRecords"],
    swapPayFindDeposit: ["swap:payFindDeposit", given],

    extSwapEnabled: ["extswap:enabled"],
    extSwapCurrencies: ["extswap:currencies", given],
    extSwapEstimate: ["extswap:estimate", given],
    extSwapCreate: ["extswap:create", given],
    extSwapTrack: ["extswap:track", given],

    swap2Providers: ["swap2:providers"],
    swap2Quotes: ["swap2:quotes", given],
    swap2Create: ["swap2:create", given],
    swap2Status: ["swap2:status", given],
    swap2PayPreflight: ["swap2:payPreflight", given],
    swap2BridgeAssets: ["swap2:bridgeAssets"],

    wcStatus: ["wc:status"],
    wcConnect: ["wc:connect"],
    wcDisconnect: ["wc:disconnect"],
    wcEndPairing: ["wc:endPairing"],
    wcBridgeDeposit: ["wc:bridgeDeposit", given],
    wcBridgeCancel: ["wc:bridgeCancel", given],
    bridgeGasEstimate: ["bridge:gasEstimate"],

    zavarCoinIcon: ["zavar:coinIcon", given],
    zavarDdStatus: ["zavarDd:status", given],
    zavarDdEnable: ["zavarDd:enable", given],
    zavarDdDisable: ["zavarDd:disable"],
    zavarDdRefresh: ["zavarDd:refresh", given],
    zavarDdExpectDeposit: ["zavarDd:expectDeposit", given],
    zavarDdHealth: ["zavarDd:health"],

    updaterStatus: ["updater:status"],
    updaterCheck: ["updater:check"],
    updaterPrepare: ["updater:prepare"],
    updaterApplyAndRestart: ["updater:applyAndRestart"],

    onConfigChange: { on: "config:changed" },
    onSimplewalletState: { on: "simplewallet:state" },
    onWalletRescanProgress: { on: "wallet:rescanProgress" },
    onWcSession: { on: "wc:session" },
    onWcStep: { on: "wc:step" },
    onSwap2FirstQuotes: { on: "swap2:firstQuotes" },
    onUpdaterEvent: { on: "updater:event" },

    reportError: { post: "crash:report" },
  },

  monero: {
    resolveExe: ["monero:resolveExe"],
    start: ["monero:start", given],
    stop: ["monero:stop"],
    state: ["monero:state"],
    rpc: ["monero:rpc", given],
    largestPayment: ["monero:largestPayment", given],
    createWallet: ["monero:createWallet", given],
    restoreWallet: ["monero:restoreWallet", given],
    rescan: ["monero:rescan", given],
    openWallet: ["monero:openWallet", given],
    closeWallet: ["monero:closeWallet"],
    showSeed: ["monero:showSeed"],
    showKeys: ["monero:showKeys"],
    getinfo: ["monero:getinfo", given],
    listWallets: ["monero:listWallets"],
    saveWalletDialog: ["monero:saveWalletDialog"],
    revealWalletsFolder: ["dialog:revealWalletsDir", { chain: "monero" }],
    onState: { on: "monero:state", label: "onMoneroState" },
  },

  bitcoin: {
    state: ["btc:state"],
    listWallets: ["btc:listWallets"],
    generateWallet: ["btc:generate", given],
    restoreWallet: ["btc:restore", given],
    openWallet: ["btc:open", given],
    closeWallet: ["btc:close"],
    balance: ["btc:balance"],
    history: ["btc:history"],
    receiveAddress: ["btc:getReceiveAddress"],
    validateAddress: ["btc:validateAddress", "address"],
    estimateFee: ["btc:estimateFee"],
    estimateSweep: ["btc:estimateSweep", given],
    prepareSend: ["btc:prepareSend", given],
    send: ["btc:send", given],
    dismissFailedSend: ["btc:dismissFailedSend", "txid"],
    giveUpSend: ["btc:giveUpSend", "txid"],
    hideGivenUpSend: ["btc:hideGivenUpSend", "txid"],
    dismissRecordsNotice: ["btc:dismissRecordsNotice"],
    showSeed: ["btc:showSeed", given],
    probeEndpoints: ["btc:probeEndpoints", given],
    qr: ["wallet:qr", "text"],
    revealWalletsFolder: ["dialog:revealWalletsDir", { chain: "bitcoin" }],
    onState: { on: "btc:state", label: "onBitcoinState" },
  },

  eth: {
    state: ["eth:state"],
    listWallets: ["eth:listWallets"],
    generateWallet: ["eth:generate", given],
    restoreWallet: ["eth:restore", given],
    openWallet: ["eth:open", given],
    closeWallet: ["eth:close"],
    accounts: ["eth:accounts"],
    selectAccount: ["eth:selectAccount", "index"],
    addAccount: ["eth:addAccount", "label"],
    renameAccount: ["eth:renameAccount", "index", "label"],
    balances: ["eth:balances"],
    history: ["eth:history"],
    hasReceived: ["eth:hasReceived"],
    receiveAddress: ["eth:receiveAddress"],
    validateAddress: ["eth:validateAddress", "address"],
    resolveEns: ["eth:resolveEns", "name"],
    estimateFee: ["eth:estimateFee"],
    estimateGas: ["eth:estimateGas", given],
    prepareSend: ["eth:prepareSend", given],
    send: ["eth:send", given],
    noticeSeen: ["eth:noticeSeen", "id"],
    showSeed: ["eth:showSeed", given],
    tokenMeta: ["eth:tokenMeta", "address"],
    tokenBalances: ["eth:tokenBalances", "addresses"],
    addToken: ["eth:addToken", "address"],
    hideToken: ["eth:hideToken", "address"],
    removeToken: ["eth:removeToken", "address"],
    tokenIcon: ["eth:tokenIcon", given],
    bridgePrepare: ["eth:bridgePrepare", given],
    bridgeDeposit: ["eth:bridgeDeposit", given],
    bridgeCancel: ["eth:bridgeCancel", given],
    qr: ["wallet:qr", "text"],
    revealWalletsFolder: ["dialog:revealWalletsDir", { chain: "ethereum" }],
    onState: { on: "eth:state", label: "onEthereumState" },
    onBridgeStep: { on: "eth:bridgeStep", label: "onEthBridgeStep" },
  },

  plugins: {
    list: ["plugin:list"],
    listAll: ["plugin:listAll"],
    setEnabled: ["plugin:setEnabled", "name", "enabled"],
    revealFolder: ["plugin:revealFolder"],
    invoke: { plugin: "" },
  },

  tessera: {
    invoke: { plugin: "tessera:" },
  },
} as const satisfies Record<string, Record<string, Method>>;

type Value<T> = undefined extends T ? [value?: T] : [value: T];
type Field<T, Name> = Name extends keyof T ? T[Name] : unknown;
type Values<Taken, Shape> = Shape extends readonly [typeof given]
  ? Value<Taken>
  : Shape extends readonly [infer Name extends string, ...infer Rest]
    ? [...Value<Field<Taken, Name>>, ...Values<Taken, Rest>]
    : [];

type PageMethod<M> = M extends readonly [infer C extends RequestChannel, ...infer Shape]
  ? (...values: Values<Argument<C>, Shape>) => Promise<Answer<C>>
  : M extends { on: infer C extends PushChannel }
    ? (callback: (payload: PushChannels[C]) => void) => () => void
    : M extends { post: infer C extends RequestChannel }
      ? (value: Argument<C>) => void
      : (channel: string, ...values: unknown[]) => Promise<unknown>;

export type PageApi = {
  readonly [O in keyof typeof methods]: {
    readonly [M in keyof (typeof methods)[O]]: PageMethod<(typeof methods)[O][M]>;
  };
};

declare global {
  var zano: PageApi["zano"];
  var monero: PageApi["monero"];
  var bitcoin: PageApi["bitcoin"];
  var eth: PageApi["eth"];
  var plugins: PageApi["plugins"];
  var tessera: PageApi["tessera"];
}
