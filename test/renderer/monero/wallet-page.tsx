// The views that show an open Monero wallet, above a stand-in for the wallet program.
import { renderToString } from "preact-render-to-string";
import type { Page } from "puppeteer-core";
import type { WalletRpcRequest } from "../../../app/bridge/records/wallet-program.js";
import { AccountLabelDialog } from "../../../app/renderer/lib/accounts/account-label-dialog.js";
import { TxNoteDialog } from "../../../app/renderer/lib/notes/tx-note-dialog.js";
import { Frame } from "../../../app/renderer/lib/page/wallet-page.js";
import { AccountView } from "../../../app/renderer/monero/accounts/account-view.js";
import { HistoryView } from "../../../app/renderer/monero/history/history-view.js";
import { ReceiveView } from "../../../app/renderer/monero/receive/receive.js";
import { loadModule, openPage, type PageSetting } from "../../support/renderer.js";
import type * as modules from "./wallet-modules.js";

declare global {
  var moneroPage: typeof modules;
  /** The wallet program: what each method answers, or fails with. */
  var walletProgram: {
    answers: Record<string, object>;
    calls: WalletRpcRequest[];
    /** Methods that wait for `release`, which lets them answer in the order of the calls. */
    held: string[];
    release: (method: string, answer?: object) => void;
  };
}

export const WALLET = "/wallets/savings";
const DIALOGS = (
  <>
    <AccountLabelDialog title="Label" maxLength={80} saveLabel="Ok" />
    <TxNoteDialog />
  </>
);

/** The page with its wallet unlocked and read. */
export async function openWalletPage(
  answers: Record<string, object>,
  setting: PageSetting = {},
): Promise<Page> {
  const page = await openPage("showcase/showcase.html", {
    answers: { walletQr: { ok: true, dataUrl: "data:," }, keptRead: {}, ...setting.answers },
    ...setting,
  });
  const markup = renderToString(
    <Frame chain="monero" dialogs={DIALOGS}>
      <AccountView />
      <HistoryView />
      <ReceiveView />
    </Frame>,
  );
  await page.evaluate(installProgram, markup, answers);
  await loadModule(page, "../../test/renderer/monero/wallet-modules.ts", "moneroPage");
  await page.evaluate(async (walletFile) => {
    await moneroPage.loadKeptItems();
    moneroPage.initAccounts();
    moneroPage.initHistory();
    moneroPage.initReceive();
    moneroPage.initWalletDisplay();
    moneroPage.state.currentWalletFile = walletFile;
    moneroPage.setSessionPassword("right one");
    await moneroPage.renderWallet();
  }, WALLET);
  return page;
}

/** Runs in the page. */
function installProgram(markup: string, answers: Record<string, object>): void {
  document.documentElement.dataset.chain = "monero";
  document.body.innerHTML = markup;
  for (const element of document.querySelectorAll(".view")) element.classList.remove("hidden");
  document.getElementById("unlockOverlay")!.classList.add("hidden");
  document.getElementById("sidebarAccountCard")!.hidden = false;
  const waiting: [method: string, done: (answer?: object) => void][] = [];
  globalThis.walletProgram = {
    answers,
    calls: [],
    held: [],
    release(method, answer) {
      const index = waiting.findIndex(([name]) => name === method);
      if (index < 0) throw new Error(`No call of ${method} waits`);
      waiting.splice(index, 1)[0]![1](answer);
    },
  };
  async function rpc(request: WalletRpcRequest) {
    const { method } = request;
    walletProgram.calls.push(request);
    const result =
      (walletProgram.held.includes(method) &&
        (await new Promise<object | undefined>((done) => waiting.push([method, done])))) ||
      walletProgram.answers[method];
    return result && !("error" in result)
      ? { ok: true, data: { result } }
      : { ok: false, error: "no connection to daemon", ...result };
  }
  Object.assign(globalThis, { monero: { rpc } });
}
