/** What each version brings, in sentences for the user. */
export type ReleaseNotes = Readonly<Record<string, readonly string[]>>;

/**
 * Shared by many versions below, old ones included, so a new wording here rewrites the notes of
 * each version that uses it. To word one release differently, put a literal sentence in its list
 * and leave this constant alone. It mostly closes a list, after the sentences that are specific to
 * the version, and it can also stand alone: "2.14.13" has nothing else, which keeps its list from
 * being empty. A version without it, such as "2.14.19", simply doesn't mention fixes. The constant
 * has to stay above WHATS_NEW, because the object reads it while the module loads, and a const
 * can't be read before its own line has run.
 */
const FIXES = "Bug fixes and small improvements.";
/**
 * Stands for the start of the wallet as a whole. A gain in one place gets its own sentence
 * instead, as "2.14.3" does for the Ethereum history. Its place in a list isn't fixed: "2.11.0"
 * has it before FIXES, "2.14.6" and "2.12.1" after. The versions themselves do have a fixed order,
 * which is the order they are written in: keys with two dots aren't array indexes, so JavaScript
 * keeps them as inserted. Sorting them as text would break that, since "2.14.9" compares as
 * greater than "2.14.20", although it is eleven releases older.
 */
const FASTER = "The wallet starts faster.";
/**
 * Used like the two sentences above, for example with FIXES alone in "2.13.2". The lists hold
 * plain strings, so nothing marks a shared sentence as such once the object is built: "2.14.16" is
 * just an array of three strings. Code that looks up a version has to reckon with one that isn't
 * listed. The Record type promises a list for any string, but "2.14.21" would give undefined when
 * the program runs. The readonly types are checked by the compiler only; the object and its arrays
 * aren't frozen.
 */
const CLEARER = "Clearer messages when something goes wrong.";

/** The newest release comes first. */
export const WHATS_NEW: ReleaseNotes = {
  "2.14.20": [
    "Scan an address with your camera: the new button sits inside every address field.",
    "A scanned code for another network is explained instead of filled in.",
    "Swap payouts take the memo or tag from the scanned code.",
    FIXES,
  ],
  "2.14.19": [
    "Pay a swap out to another of your own wallets: choose it under My wallets.",
    "Hover over a shortened address to see all of it.",
    "With the keyboard, move to its row instead.",
  ],
  "2.14.18": [
    "Sync contacts between your devices, end-to-end encrypted.",
    "Import contacts with a preview of what will change.",
    FIXES,
  ],
  "2.14.17": [
    "Wallet groups: open several wallets with one master password.",
    "Add a wallet to a group, or take it out, at any time.",
    "Change the master password without touching your wallets' own passwords.",
    "The wallet switcher shows which wallets belong to the open group.",
  ],
  "2.14.16": ["Contacts without an address can hold a Zano alias.", CLEARER, FIXES],
  "2.14.15": [
    "Unlock once: your wallets on other networks open without asking again.",
    "Choose in Settings whether one unlock is enough for all wallets.",
    "Locking a wallet makes the application forget all passwords.",
  ],
  "2.14.14": [
    "Switch between wallets of all networks from the top bar.",
    "The launcher lists every wallet on this computer.",
    "Add a wallet on any network from wherever you are.",
    FASTER,
  ],
  "2.14.13": [FIXES],
  "2.14.12": [
    "The sync details tell what the wallet is doing, and for how long.",
    "Restart a stuck sync with one click.",
    "A lost connection is told apart from a wallet that doesn't answer.",
    "The wallet reconnects by itself after your computer has slept.",
  ],
  "2.14.11": [
    "A long scan shows its progress and the time that is left.",
    "Rescans carry on after a restart.",
    "Your balance fills in when the scan is done.",
  ],
  "2.14.10": [
    "See all your swaps in one history, with their orders.",
    "Swap orders keep updating after a restart.",
    "Pay for a swap with one click: a payment can't go out twice.",
    CLEARER,
  ],
  "2.14.9": [
    "Compare the quotes of several swap providers side by side.",
    "The best quote is chosen for you, and you can choose another.",
    FIXES,
  ],
  "2.14.8": [
    "Direct Deposit: your own addresses that turn other coins into qUSD.",
    "The deposit fee and the smallest amount stand next to each address.",
    FIXES,
  ],
  "2.14.7": [
    "Bridge stablecoins from Ethereum to qUSD.",
    "Pay the deposit from the Ethereum wallet in this application, or connect your own.",
    "The gas for a deposit is estimated before you start.",
    "Each step of a deposit shows as it happens.",
  ],
  "2.14.6": ["Copy an address with one click.", FIXES, FASTER],
  "2.14.5": [
    "Ethereum: several accounts under one seed phrase, each with its own name.",
    "Ethereum: add any token by its contract address.",
    "Ethereum: transfers of unknown tokens are hidden from your history.",
  ],
  "2.14.4": [
    "Ethereum: send to ENS names.",
    "Ethereum: choose how fast your payment goes through.",
    FIXES,
  ],
  "2.14.3": ["Ethereum: the history loads faster.", CLEARER],
  "2.14.2": [
    "Bitcoin: payments on their way show in the history at once.",
    "Bitcoin: an unusually high fee needs your confirmation.",
    FIXES,
  ],
  "2.14.1": [
    "Bitcoin: connects to another server when one is down.",
    "Bitcoin: use your own Electrum server.",
    FIXES,
  ],
  "2.14.0": [
    "New: an Ethereum wallet for ETH and tokens.",
    "New: a Bitcoin wallet.",
    "Restore either from a seed phrase you already have.",
    "Swap between all your networks.",
    "Each network has its own colour.",
    "Contacts and notes for every network.",
    "Choose the network when you start for the first time.",
    "Fees are shown before you confirm a payment.",
    FIXES,
  ],
  "2.13.4": [
    "Monero: choose your own node, or let the wallet find the fastest.",
    "Monero: rescan the wallet from Settings.",
    FIXES,
  ],
  "2.13.3": [
    "Monero: several accounts in one wallet.",
    "Monero: a payment whose answer got lost is never sent twice.",
    "Monero: show your keys in Settings.",
  ],
  "2.13.2": [FIXES, CLEARER],
  "2.13.1": [
    "Monero: the first scan of a new wallet takes seconds.",
    "Monero: restore from a block height instead of the beginning.",
    FIXES,
  ],
  "2.13.0": [
    "New: a Monero wallet.",
    "Create a Monero wallet or restore it from its seed phrase.",
    "Swap between Monero and qUSD.",
    "Switch between Zano and Monero without restarting.",
    "Your Monero wallet connects to a remote node: there is nothing to download.",
    FIXES,
  ],
  "2.12.3": [
    "Use the Zano Companion browser extension with your open wallet.",
    "Renew the Companion secret in Settings at any time.",
    FIXES,
  ],
  "2.12.2": [
    "Private notes on your transactions.",
    "Search your history by note, address or hash.",
    "Sync notes between your devices, end-to-end encrypted.",
  ],
  "2.12.1": [FIXES, FASTER],
  "2.12.0": [
    "A contact book: save addresses and aliases under a name.",
    "Choose a contact when you send.",
    "Save the recipient right after a payment.",
    "Export your contacts to a file.",
    "A light theme, or whichever your computer uses.",
  ],
  "2.11.2": [
    "The wallet locks itself when you are away.",
    "Choose after how many minutes, or switch it off.",
    "Payments ask for your password again.",
  ],
  "2.11.1": ["New versions install when you restart the wallet.", FIXES],
  "2.11.0": [
    "Swap ZANO and qUSD directly, wallet to wallet.",
    "Dollar values next to your balances.",
    "The wallet asks before it accepts an offer.",
    "Choose which of your assets to swap.",
    FASTER,
    FIXES,
  ],
  "2.10.1": [
    "Switch to another node with one click.",
    "A flag shows where your node is.",
    "The wallet finds another node when yours is down.",
  ],
  "2.10.0": [
    "Send to Zano aliases.",
    "Register an alias for your own wallet.",
    "Your alias shows next to your address.",
    "Send all of a balance with Max.",
    FIXES,
  ],
  "2.9.0": [
    "Hold and send qUSD and every other asset on Zano.",
    "Receive with a QR code.",
    "Your keys never leave your computer.",
    "Back up your seed phrase when you create a wallet.",
    "Restore a wallet from its seed phrase.",
  ],
};
