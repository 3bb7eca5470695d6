/*
 * Runs the Settings page in a browser and checks each choice at three places: the control on the
 * screen, the saved configuration and the wallet program. The page's surroundings are simulated by
 * its global `outside`, which holds the nodes that respond, the saved configuration, the program's
 * status and the calls to refuse, while `requests` records the calls made. Tests change `outside`
 * between steps, then call `settle` before they read anything. Since `requests` grows as long as a
 * page is open, the expected counts cover all steps so far in a test.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import type { Page } from "puppeteer-core";
import { findAccessibilityFaults } from "../../support/renderer.js";
import {
  describePlugin,
  MEXICO_CITY,
  NEW_YORK,
  openSettingsPage,
  PASSWORD,
  SEOUL,
  settle,
  WALLET,
} from "../../support/zano-settings-page.js";

/**
 * An address that the list of nodes doesn't offer, so the selection shows it as "Custom…".
 */
const OWN_NODE = "my-node.example:10500";

/**
 * Reads what was saved, which can differ from what a field shows after a refusal.
 */
const config = (page: Page) => page.evaluate(() => outside.config);
const count = (page: Page, method: string) =>
  page.evaluate((name) => requests.filter(([called]) => called === name).length, method);
const textOf = (page: Page, id: string) => page.$eval(`#${id}`, (element) => element.textContent);

async function openTab(page: Page, tab: string): Promise<void> {
  await page.click(`#${tab}SettingsTab`);
}

async function retype(page: Page, id: string, text: string): Promise<void> {
  // Three clicks select the whole line, so that Backspace empties the field and the new text
  // doesn't join the old.
  await page.click(`#${id}`, { count: 3 });
  await page.keyboard.press("Backspace");
  await page.type(`#${id}`, text);
}

async function pick(page: Page, id: string, value: string): Promise<void> {
  await page.click(`#${id} .assetDropdownTrigger`);
  // The option can be clicked only after the trigger has opened the list, so the order of the two
  // clicks matters.
  await page.click(`#${id} [data-value="${value}"]`);
  await settle(page);
}

test("picks the fastest node that has the whole chain and responds in time", async () => {
  // In turn: no node responds; the only one takes 3000 ms, which is too long; of two usable nodes,
  // 300 ms beats 900 ms. In the last case New York is the fastest, but at 996 it is four blocks
  // behind the highest, 1000. Mexico City at 997 is three behind, which is still accepted, and its
  // 800 ms beat Seoul's 1500 ms.
  const cases = [
    [{}, null],
    [{ [SEOUL]: { height: 1000, latencyMs: 3000 } }, null],
    [{ [SEOUL]: { latencyMs: 900 }, [NEW_YORK]: { latencyMs: 300 } }, NEW_YORK],
    [
      {
        [SEOUL]: { height: 1000, latencyMs: 1500 },
        [MEXICO_CITY]: { height: 997, latencyMs: 800 },
        [NEW_YORK]: { height: 996, latencyMs: 0 },
      },
      MEXICO_CITY,
    ],
  ] as const;
  const page = await openSettingsPage();
  for (const [nodes, fastest] of cases) {
    const picked = await page.evaluate((given) => {
      outside.nodes = given;
      return settingsPage.pickFastestNode();
    }, nodes);
    // The nodes serve as the message, because all cases share this assertion.
    assert.equal(picked, fastest, JSON.stringify(nodes));
  }
});

test("the next node is the first one after this that responds, and never the same", async () => {
  // Mexico City is left out and so doesn't respond; the search has to pass over it. From New York
  // and from Seoul it must reach the other one, which takes a wrap past the end of the list in one
  // direction. A node that isn't in the list leads to Seoul.
  const page = await openSettingsPage({ nodes: { [SEOUL]: {}, [NEW_YORK]: {} } });
  for (const [current, next] of [
    [NEW_YORK, SEOUL],
    [SEOUL, NEW_YORK],
    [OWN_NODE, SEOUL],
  ] as const) {
    const found = await page.evaluate((node) => settingsPage.nextCompatibleNode(node), current);
    assert.equal(found?.address, next);
  }
  // Only the current node responds here. The answer must be null, not the node that the wallet
  // already uses.
  const alone = await page.evaluate((node) => {
    outside.nodes = { [node]: {} };
    return settingsPage.nextCompatibleNode(node);
  }, NEW_YORK);
  assert.equal(alone, null);
});

test("a running wallet moves to a typed node once the address is complete", async () => {
  const page = await openSettingsPage();
  await openTab(page, "info");
  await retype(page, "cfgDaemon", OWN_NODE);
  await settle(page);
  assert.equal((await config(page)).daemonAddress, OWN_NODE);
  // The complete address is saved while the cursor is still in the field, but the running wallet
  // isn't stopped yet.
  assert.equal(await count(page, "simplewalletStop"), 0);
  assert.equal(await textOf(page, "cfgNodeSelect .assetTriggerLabel"), "Custom…");

  // Moving to another field ends the typing, and only then does the wallet restart with the new
  // node.
  await page.focus("#cfgBindIp");
  await settle(page);
  assert.equal(await page.evaluate(() => outside.backend.daemonAddress), OWN_NODE);
  assert.equal(await count(page, "simplewalletStart"), 1);

  // The second pick chooses the node already in use and must not restart the wallet: the count
  // reaches 2, one start for the typed node and one for Seoul.
  await pick(page, "cfgNodeSelect", SEOUL);
  await pick(page, "cfgNodeSelect", SEOUL);
  assert.equal(await page.evaluate(() => outside.backend.daemonAddress), SEOUL);
  assert.equal(await count(page, "simplewalletStart"), 2);
});

test("a wallet keeps its node during a payment, but not during a scan", async () => {
  const page = await openSettingsPage();
  // Sets a full scan and a payment at once, so that the steps below can tell which of them holds
  // the node back.
  await page.evaluate(() => {
    settingsPage.paintSyncDetails({ status: "running", isScanning: true, scanIsFullScan: true });
    settingsPage.state.sendInProgress = true;
  });
  await openTab(page, "info");
  await pick(page, "cfgNodeSelect", SEOUL);
  await page.click("#paymentOutDialog button");
  await settle(page);
  // The refused pick leaves no trace: the saved address and the field are both back at New York.
  assert.equal((await config(page)).daemonAddress, NEW_YORK);
  assert.equal(
    await page.$eval("#cfgDaemon", (field) => (field as HTMLInputElement).value),
    NEW_YORK,
  );
  assert.equal(await count(page, "simplewalletStop"), 0);

  // Only the payment ends here. The scan is still shown as running, so the move to Seoul proves
  // that a scan doesn't prevent it.
  await page.evaluate(() => (settingsPage.state.sendInProgress = false));
  await pick(page, "cfgNodeSelect", SEOUL);
  assert.equal(await page.evaluate(() => outside.backend.daemonAddress), SEOUL);
});

test("uses a node far behind what the wallet has read only if the user insists", async () => {
  const page = await openSettingsPage({ nodes: { [SEOUL]: { height: 300 }, [NEW_YORK]: {} } });
  // Records that this wallet file has been read up to block 1000, while Seoul is only at 300. The
  // heights are stored by file, so the entry must use the path of the open wallet.
  await page.evaluate(
    (file) => localStorage.setItem("qw.zano.readHeight", JSON.stringify({ [file]: 1000 })),
    WALLET,
  );
  await openTab(page, "info");
  await pick(page, "cfgNodeSelect", SEOUL);
  assert.match(await textOf(page, "shortChainDialog"), /is at block 300, but .* up to block 1,000/);
  // Enter takes the dialog's default, which has to be the cautious one: the wallet stays with New
  // York.
  await page.keyboard.press("Enter");
  await settle(page);
  assert.equal((await config(page)).daemonAddress, NEW_YORK);
  assert.equal(
    await textOf(page, "cfgNodeSelect .assetTriggerLabel"),
    `Zuderud Eviduv (New York) (${NEW_YORK})`,
  );

  await pick(page, "cfgNodeSelect", SEOUL);
  // Going ahead takes a deliberate click on the other button.
  await page.click("#shortChainDialog button.danger");
  await settle(page);
  assert.equal(await page.evaluate(() => outside.backend.daemonAddress), SEOUL);
});

test("shows why a field was refused, without blocking the others", async () => {
  // Refuses every save, whichever field it comes from; the message must appear under the field
  // that caused it.
  const page = await openSettingsPage({ refusals: { configSet: "Not a port" } });
  await openTab(page, "info");
  await retype(page, "cfgBindPort", "70000");
  await page.keyboard.press("Tab");
  await settle(page);
  assert.equal(await textOf(page, "cfgBindPortMessage"), "Settings save failed: Not a port");

  await page.evaluate(() => (outside.refusals = {}));
  // A space alone is not sent on as a port. The old message disappears and the port is 12233, so
  // the refused 70000 has left nothing behind.
  await retype(page, "cfgBindPort", " ");
  await page.keyboard.press("Tab");
  await settle(page);
  assert.equal(await textOf(page, "cfgBindPortMessage"), "");
  assert.equal((await config(page)).walletRpcBindPort, 12233);
});

test("the automatic choice takes the fastest node, and disables the manual one", async () => {
  const page = await openSettingsPage({ nodes: { [SEOUL]: {} } });
  await openTab(page, "info");
  // Returns the switch, whether the manual field is disabled, the saved choice and the node in
  // use, so that one comparison shows whether they agree.
  const toggle = async () => {
    await page.click("#autoNodeToggle");
    await settle(page);
    return page.evaluate(() => [
      document.querySelector<HTMLInputElement>("#autoNodeToggle")!.checked,
      document.querySelector<HTMLInputElement>("#cfgDaemon")!.disabled,
      outside.config.autoSelectNode,
      outside.backend.daemonAddress,
    ]);
  };
  assert.deepEqual(await toggle(), [true, true, true, SEOUL]);
  // Turning the choice off gives the manual field back, but keeps the node that was picked
  // automatically.
  assert.deepEqual(await toggle(), [false, false, false, SEOUL]);

  // Without any responding node the choice is still saved; the wallet just stays where it is and
  // the log says why.
  await page.evaluate(() => (outside.nodes = {}));
  assert.deepEqual(await toggle(), [true, true, true, SEOUL]);
  assert.match(await textOf(page, "logArea"), /No node responded; keeping the current node\./);

  // The switch is on at this point, so the refused change is turning it off. All four values must
  // stay as they were.
  await page.evaluate(() => (outside.refusals = { configSet: "The disk is full" }));
  assert.deepEqual(await toggle(), [true, true, true, SEOUL]);
  assert.match(await textOf(page, "autoNodeMessage"), /The disk is full/);
});

test("undoes a choice that can't be saved, and says why in its row", async () => {
  const page = await openSettingsPage({ refusals: { configSet: "The disk is full" } });
  const read = () =>
    page.evaluate(() => [
      ...["hardLock", "spendConfirm", "rememberAddresses"].map(
        (id) => document.querySelector<HTMLInputElement>(`#${id}Toggle`)!.checked,
      ),
      document.querySelector<HTMLElement>("#autoLockSelect")!.dataset.value,
    ]);
  // Taken before any click and compared again at the end, so a control that keeps its refused
  // value is found.
  const before = await read();
  assert.deepEqual(before, [false, true, true, "10"]);
  await page.click("#hardLockToggle");
  await page.click("#rememberAddressesToggle");
  await pick(page, "autoLockSelect", "60");
  // This one asks for the password before it saves. The password is right, so the refusal comes
  // from the save, as with the other three.
  await page.click("#spendConfirmToggle");
  await page.type("#pwdConfirmInput", `${PASSWORD}\n`);
  await settle(page);
  for (const setting of ["hardLock", "spendConfirm", "rememberAddresses", "autoLock"]) {
    assert.equal(await textOf(page, `${setting}Note`), "Not saved: The disk is full");
  }
  assert.deepEqual(await read(), before);
});

test("turning off the payment password requires the password", async () => {
  const page = await openSettingsPage();
  // Takes the answer as a function, because it must be typed after the click has opened the dialog
  // and not when the arguments are evaluated.
  const turnOff = async (answer: () => Promise<void>) => {
    await page.click("#spendConfirmToggle");
    await answer();
    await settle(page);
    const isChecked = await page.$eval(
      "#spendConfirmToggle",
      (toggle) => (toggle as HTMLInputElement).checked,
    );
    // Whatever the answer, the switch must show what was saved.
    assert.equal(isChecked, (await config(page)).spendConfirm);
    return isChecked;
  };
  // The declined attempt comes first, while the setting is still on; the second one turns it off.
  assert.equal(await turnOff(() => page.keyboard.press("Escape")), true);
  assert.equal(await turnOff(() => page.type("#pwdConfirmInput", `${PASSWORD}\n`)), false);

  // A locked wallet has no password to compare with, so the row shows a note and the setting stays
  // on.
  const locked = await openSettingsPage({ isLocked: true });
  await locked.click("#spendConfirmToggle");
  await settle(locked);
  assert.equal((await config(locked)).spendConfirm, true);
  assert.match(await textOf(locked, "spendConfirmNote"), /^Unlock the wallet first/);
});

test("shares notes under a name, and only after the wallet's password", async () => {
  const page = await openSettingsPage({ refusals: { notesEnable: "The disk is full" } });
  const row = async () => {
    await settle(page);
    // The tag name in the selector gives the element its type, so `checked` and `disabled` need no
    // cast. A disabled switch is reported as "held", whatever its position.
    const isOn = await page.$eval("input#notesSyncToggle", ({ checked, disabled }) => {
      return disabled ? "held" : checked;
    });
    return [isOn, await textOf(page, "notesSyncHint")];
  };
  const enable = async () => {
    await page.click("#notesSyncToggle");
    await page.waitForSelector("#notesSyncAuthor", { visible: true });
    // The spaces around the name must be dropped, as the hint later shows “Ben”. The newline
    // submits the name, which leads on to the password.
    await retype(page, "notesSyncAuthor", " Ben \n");
    await page.waitForSelector("#pwdConfirmInput", { visible: true });
    await page.type("#pwdConfirmInput", `${PASSWORD}\n`);
  };
  await openTab(page, "plugins");
  assert.deepEqual(await row(), [false, ""]);

  await page.click("#notesSyncToggle");
  const field = await page.waitForSelector("#notesSyncAuthor", { visible: true });
  assert.equal(await field!.evaluate((input) => (input as HTMLInputElement).value), "ben");
  // A name of spaces counts as empty: the dialog stays open with an error, and no password is
  // asked for.
  await retype(page, "notesSyncAuthor", " \n");
  assert.match(await textOf(page, "notesSyncDialogError"), /^Enter a display name/);
  await page.keyboard.press("Escape");
  assert.deepEqual(await row(), [false, ""]);
  // Leaving the dialog must not have sent a request to share.
  assert.equal(await count(page, "notesEnable"), 0);

  // The refusal comes after a name and a correct password, so the switch has to return to off. The
  // second run repeats all the steps, since the first one must not count as permission.
  await enable();
  assert.deepEqual(await row(), [false, "Couldn't enable shared notes: The disk is full"]);
  await page.evaluate(() => (outside.refusals = {}));
  await enable();
  assert.deepEqual(await row(), [true, "Sharing notes and contacts as “Ben”."]);
  // Turning off needs neither a name nor a password.
  await page.click("#notesSyncToggle");
  assert.deepEqual(await row(), [false, ""]);
  // Clears the password while the page stays open; the row must notice this by itself and hold its
  // switch.
  await page.evaluate(() => settingsPage.setSessionPassword(null));
  assert.deepEqual(await row(), ["held", "Unlock wallet first to change this."]);
});

test("the log's buttons follow the state of the wallet program", async () => {
  const page = await openSettingsPage();
  await openTab(page, "log");
  // Returns the ids of the buttons that can be pressed afterwards. It should be just one, as the
  // wallet program either runs or doesn't.
  const press = async (id: string) => {
    await page.click(`#${id}`);
    await settle(page);
    return page.evaluate(() =>
      ["btnStartWallet", "btnStopWallet"].filter(
        (button) => !document.querySelector<HTMLButtonElement>(`#${button}`)!.disabled,
      ),
    );
  };
  assert.deepEqual(await press("btnStopWallet"), ["btnStartWallet"]);
  assert.match(await textOf(page, "logArea"), /Stop requested\.$/);
  assert.deepEqual(await press("btnStartWallet"), ["btnStopWallet"]);
  assert.match(await textOf(page, "logArea"), /Started\.$/);
});

test("a wallet file from the disk replaces the open wallet, and starts locked", async () => {
  const page = await openSettingsPage();
  const open = async (chosenFiles: string[]) => {
    // Sets what the file dialog will return; an empty list means that the user chose nothing.
    await page.evaluate((files) => (outside.chosenFiles = files), chosenFiles);
    await page.click("#btnSettingsOpenWallet");
    await settle(page);
    // The last value must be false however the attempt ends, or the page would remain busy after a
    // cancelled or refused change.
    return page.evaluate(() => [
      settingsPage.getSessionPassword(),
      settingsPage.state.currentWalletFile,
      outside.backend.status,
      settingsPage.state.uiBusy,
    ]);
  };
  assert.deepEqual(await open([]), [PASSWORD, WALLET, "running", false]);
  const other = "/elsewhere/Savings.zan";
  await page.evaluate(() => (settingsPage.state.sendInProgress = true));
  assert.deepEqual(await open([other]), [PASSWORD, WALLET, "running", false]);
  assert.match(await textOf(page, "paymentOutDialog"), /A payment is still being sent/);
  // Closes the notice, which would otherwise cover the button for the next attempt.
  await page.keyboard.press("Enter");
  await page.evaluate(() => (settingsPage.state.sendInProgress = false));
  // The old password must not carry over to the other file: it is null, and the wallet program is
  // stopped until the user unlocks the new one.
  assert.deepEqual(await open([other]), [null, other, "stopped", false]);
  assert.equal((await config(page)).lastWalletPath, other);
});

test("shows the version in Settings and beside the way to another wallet", async () => {
  const page = await openSettingsPage();
  await settle(page);
  for (const id of ["settingsInfoVersion", "appVersionTag"]) {
    assert.equal(await textOf(page, id), "v2.14.20");
  }
});

test("saves the theme, whichever control changes it", async () => {
  const page = await openSettingsPage();
  await openTab(page, "interface");
  // Compares the saved theme, the one applied to the document and the button marked as pressed.
  const look = () =>
    page.evaluate(() => [
      outside.config.theme,
      document.documentElement.dataset.theme,
      document.querySelector("[data-theme-value][aria-pressed=true]")!.textContent,
    ]);
  await page.click("[data-theme-value=light]");
  assert.deepEqual(await look(), ["light", "light", "Light"]);
  // This button is a different control, yet the pressed button in Settings must follow it.
  await page.click("#btnThemeToggle");
  assert.deepEqual(await look(), ["dark", "dark", "Dark"]);
});

for (const theme of ["dark", "light"]) {
  test(`Settings are accessible in the ${theme} theme`, async () => {
    // The companion is on and the plug-in has data, so that the details they reveal are examined
    // as well.
    const page = await openSettingsPage({
      theme,
      companion: { enabled: true, port: 12234 },
      discovered: [describePlugin("Ledger", { enabled: true, hasData: true })],
    });
    for (const tab of ["wallet", "interface", "plugins", "log", "info"]) {
      await openTab(page, tab);
      // The tab's name is the message, to show where a fault was found.
      assert.deepEqual(await findAccessibilityFaults(page), [], tab);
    }
  });
}
