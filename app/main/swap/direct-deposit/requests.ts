// Direct Deposit: permanent addresses on other networks for a Zano wallet. An exchange converts whatever
// arrives there into qUSD and pays it to the wallet.
import { hasAnyAddress, readDepositAddresses } from "../../../contract/deposit-addresses.js";
import type { DirectDepositAccount } from "../../../contract/records/configuration.js";
import type {
  DepositAccount,
  DirectDepositAnswer,
} from "../../../contract/records/direct-deposit.js";
import { getConfig, setConfig } from "../../config/config.js";
import { handle } from "../../handle.js";
import { getProxyBase } from "../../proxy-base.js";
import { askPartner, notConfigured, PartnerError } from "./partner.js";

handle("zavarDd:status", (given) => {
  const account = findAccount(toText(given?.zanoAddress));
  return {
    ok: true,
    data: {
      enabled: getConfig().zavarDirectDepositEnabled,
      proxyConfigured: getProxyBase() !== "",
      account: account ? describe(account) : null,
    },
  };
});

handle(
  "zavarDd:enable",
  answering(async ({ zanoAddress, label }) => {
    const address = toText(zanoAddress);
    if (!address) throw new PartnerError("Missing wallet address for Direct Deposit.", null);
    if (!getProxyBase()) throw notConfigured(null);
    // The partner's accounts are permanent, so a known one needs no request.
    const known = findAccount(address);
    if (known?.userId && hasAnyAddress(known.addresses)) {
      setConfig({ zavarDirectDepositEnabled: true });
      return describe(known);
    }
    const account = await provision(address, toText(label));
    saveAccount(address, account, { zavarDirectDepositEnabled: true });
    return describe(account);
  }),
);

/** The accounts stay, and the partner keeps converting what arrives. */
handle(
  "zavarDd:disable",
  answering(async () => void setConfig({ zavarDirectDepositEnabled: false })),
);

handle(
  "zavarDd:refresh",
  answering(async ({ zanoAddress }) => {
    const { address, account, path } = requireAccount(zanoAddress);
    const reply = await askPartner(path);
    const named = toText(reply.user_id);
    if (named && named !== account.userId) {
      // Anything sent to these addresses would go to someone else.
      const message =
        "Direct Deposit service answered for another wallet. Your addresses stay as they are. Try again shortly.";
      throw new PartnerError(message, null);
    }
    const addresses = readDepositAddresses(reply.addresses);
    if (hasAnyAddress(addresses)) {
      const { fee, minSwapUsd, ...saved } = findAccount(address) ?? account;
      saveAccount(address, {
        ...saved,
        addresses,
        fee: reply.fee ?? fee,
        minSwapUsd: reply.min_swap_usd ?? minSwapUsd,
      });
    }
    return "addresses" in reply ? { ...reply, addresses } : reply;
  }),
);

/** The partner then checks the wallet's addresses more often, for about two hours. */
handle(
  "zavarDd:expectDeposit",
  answering(async ({ zanoAddress }) => {
    await askPartner(`${requireAccount(zanoAddress).path}/expect-deposit`, { method: "POST" });
  }),
);

handle("zavarDd:health", async () => {
  const isUp = async () => Boolean((await askPartner("/partner/health")).up);
  // The error has already been logged.
  return { ok: true, data: { up: await isUp().catch(() => false) } };
});

/** For a wallet that it knows, the partner returns the existing account. */
async function provision(address: string, label: string): Promise<DirectDepositAccount> {
  const body = { external_user_id: address, zano_address: address, label };
  const reply = await askPartner("/partner/users", { method: "POST", body });
  const userId = toText(reply.user_id);
  if (!userId) {
    const message = "Direct Deposit service answered without an account. Try again shortly.";
    throw new PartnerError(message, null, reply);
  }
  return {
    userId,
    addresses: readDepositAddresses(reply.addresses),
    fee: reply.fee ?? null,
    minSwapUsd: reply.min_swap_usd ?? null,
    createdAt: Date.now(),
  };
}

function requireAccount(zanoAddress: unknown) {
  const address = toText(zanoAddress);
  if (!address) throw new PartnerError("Missing wallet address.", null);
  const account = findAccount(address);
  if (!account?.userId) {
    throw new PartnerError("Direct Deposit isn't enabled for this wallet.", null);
  }
  return { address, account, path: `/partner/users/${encodeURIComponent(account.userId)}` };
}

function findAccount(address: string): DirectDepositAccount | undefined {
  const { accounts } = getConfig().zavarDirectDeposit;
  return Object.hasOwn(accounts, address) ? accounts[address] : undefined;
}

/** The accounts of other wallets are kept. */
function saveAccount(
  address: string,
  account: DirectDepositAccount,
  change: { zavarDirectDepositEnabled?: true } = {},
): void {
  setConfig({ ...change, zavarDirectDeposit: { accounts: { [address]: account } } });
}

function describe({ userId, addresses, fee, minSwapUsd }: DirectDepositAccount): DepositAccount {
  return { userId, addresses, fee, minSwapUsd };
}

/** Returns errors as answers: the page recognises an outage by its status. */
function answering<Given, Data>(answer: (given: Given) => Promise<Data>) {
  return async (given: Given): Promise<DirectDepositAnswer<Data>> => {
    try {
      return { ok: true, data: await answer(Object(given) as Given) };
    } catch (error) {
      const { status, payload } =
        error instanceof PartnerError ? error : { status: null, payload: null };
      return { ok: false, error: (error as Error).message, status, payload };
    }
  };
}

function toText(value: unknown): string {
  return typeof value === "string" || typeof value === "number" ? String(value).trim() : "";
}
