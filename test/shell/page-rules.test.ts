/*
 * Acts as a page and a user who try to do more with the window than the rules allow, and checks
 * both the refusals and what must still work. The subtests share one page and depend on their
 * order: the navigation ones come first and end on page.html, whose link, field and text the later
 * ones use. Effects show up some time after their cause, so the tests poll with until before they
 * compare. The last test starts its own fixture, because the allowed host includes a port that is
 * known only once the server listens.
 */
import assert from "node:assert/strict";
import { once } from "node:events";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import path from "node:path";
import { test } from "node:test";
import type { KeyInput } from "puppeteer-core";
import { startFixture, until } from "./fixture/index.js";

test("limits what a page and its user can do with the window", async (t) => {
  const { page, browser, request, getEvents } = await startFixture(t);
  // Collects the addresses of the refused windows in the order in which they were reported.
  const refusedWindows = () =>
    getEvents().flatMap(([name, url]) => (name === "new window refused" ? [url] : []));
  const countPages = async () => (await browser.pages()).length;

  await t.test("a page can navigate only to the application's pages", async () => {
    for (const url of ["https://example.org/", "file:///etc/hostname"]) {
      await page.evaluate((url) => {
        // Tries each address twice, in the page itself and in a frame inside it.
        location.href = url;
        const frame = document.createElement("iframe");
        frame.src = url;
        document.body.append(frame);
      }, url);
    }
    // An allowed page comes last, which gives the test something to wait for after the refused
    // attempts.
    await page.evaluate(() => {
      location.href = "other.html";
    });
    await until(() => page.url().endsWith("other.html"));
    // The frames include the main one, so this covers both kinds of attempt.
    assert.ok(!page.frames().some((frame) => /example|etc/.test(frame.url())));
  });

  await t.test("leaves a page that the page wrote itself", async () => {
    await page.evaluate(() => {
      // The blob has no file behind it. The page was at other.html before, so ending at page.html
      // shows that it was really moved and didn't just stay.
      location.href = URL.createObjectURL(
        new Blob(["<title>Written</title>"], { type: "text/html" }),
      );
    });
    await until(() => page.url().endsWith("page.html"));
  });

  await t.test("offers no way back to a page that the main process has left", async () => {
    const file = path.join(import.meta.dirname, "fixture/other.html");
    // A failed answer is ignored, because the address that the page ends up at decides the test.
    await request("window", "loadPage", file).catch(() => {});
    await until(() => page.url().endsWith("other.html"));
    // A history of one entry leaves nothing to go back to.
    await until(() => page.evaluate(() => history.length === 1));
    await request("window", "loadPage", file.replace("other", "page")).catch(() => {});
    await until(() => page.url().endsWith("page.html"));
  });

  await t.test("closes every new window, however it was opened", async () => {
    await page.click("#link");
    await page.click("#link", { button: "middle" });
    await page.evaluate(() => {
      window.open("https://example.org/script");
      // This gets past the shell's own script, which only sees links and calls.
      const form = document.createElement("form");
      Object.assign(form, { action: "https://example.org/form?", target: "_blank" });
      document.body.append(form);
      form.submit();
    });
    // Waiting for these four first keeps the fifth window last in the list.
    await until(() => refusedWindows().length === 4);
    // Opens a window through the browser itself, without any action in the page. It is reported as
    // about:blank, not with the address asked for.
    const session = await browser.target().createCDPSession();
    await session.send("Target.createTarget", { url: "https://example.org/key", newWindow: true });
    await until(() => refusedWindows().length === 5);
    assert.deepEqual(refusedWindows(), [
      "https://example.org/link",
      "https://example.org/link",
      "https://example.org/script",
      "https://example.org/form?",
      "about:blank",
    ]);
    // Reporting a window isn't enough: it also has to be gone, which leaves the page itself as the
    // only one.
    await until(async () => (await countPages()) === 1);
  });

  await t.test("disables the browser's shortcuts, but not those of text fields", async () => {
    await page.evaluate(() => {
      Object.assign(window, { prevented: [] });
      // On window, a bubbling listener runs after those of the elements and the document, so
      // defaultPrevented already shows what they decided.
      addEventListener("keydown", (event) => {
        if (event.defaultPrevented)
          (window as unknown as { prevented: string[] }).prevented.push(event.code);
      });
    });
    await page.focus("#field");
    // Holds the modifiers down while it presses the keys one after another, then lets go, so that
    // no modifier leaks into the next call.
    const press = async (modifiers: KeyInput[], keys: KeyInput[]) => {
      for (const key of modifiers) await page.keyboard.down(key);
      for (const key of keys) await page.keyboard.press(key);
      for (const key of modifiers) await page.keyboard.up(key);
    };
    const refused: KeyInput[] = [
      "KeyN",
      "KeyT",
      "KeyO",
      "KeyS",
      "KeyP",
      "KeyU",
      "KeyH",
      "KeyJ",
      "KeyR",
    ];
    await press(["Control"], refused);
    await press(["Control", "Shift"], ["KeyN", "KeyI", "Delete"]);
    await press([], ["F5", "F12"]);
    // Some keyboard layouts type characters with Ctrl+Alt.
    await press(["Control", "Alt"], ["KeyN"]);
    // Editing keys that have to keep working in the focused field.
    await press(["Control"], ["KeyA", "KeyC", "KeyV", "KeyZ", "ArrowLeft", "Backspace"]);
    // The list has 9 + 3 + 2 = 14 entries. KeyN is there twice, for Ctrl and for Ctrl+Shift, but
    // not a third time for Ctrl+Alt, and none of the editing keys appear.
    assert.deepEqual(
      await page.evaluate(() => (window as unknown as { prevented: string[] }).prevented),
      [...refused, "KeyN", "KeyI", "Delete", "F5", "F12"],
    );
  });

  await t.test("a double click or a held key presses only what it has seen", async () => {
    // The first dialog fills the window, so its button appears right under the pointer that opened
    // it. The second sits at the right edge and closes on a click outside it, so the second half
    // of a double click could close it at once.
    await page.evaluate(() => {
      document.body.insertAdjacentHTML(
        "beforeend",
        `<div id="clicks">
          <button id="same">Same</button>
          <button id="asking">Delete</button>
          <button id="opener">Open</button>
          <label id="label"><input type="checkbox" /> Box</label>
          <dialog id="under" style="inset: 0; padding: 0; border: 0; max-width: none; max-height: none; width: 100%; height: 100%">
            <button style="width: 100%; height: 100%">Pay</button>
          </dialog>
          <dialog id="beside" closedby="any" style="margin: 0 0 0 auto">Question</dialog>
        </div>`,
      );
      const dialog = (id: string) => document.querySelector<HTMLDialogElement>(`#${id}`)!;
      // The first click on the opener shows "under"; later ones show "beside".
      let openedId = "under";
      document.querySelector("#opener")!.addEventListener("click", () => {
        dialog(openedId).showModal();
        openedId = "beside";
      });
      // This listener runs before the one on the container, because the event bubbles up. A click
      // on "Delete" is therefore recorded under the new label, "Click again to delete".
      document.querySelector("#asking")!.addEventListener("click", ({ currentTarget }) => {
        (currentTarget as Element).textContent = "Click again to delete";
      });
      const pressed: string[] = [];
      Object.assign(window, { pressed });
      document.querySelector("#clicks")!.addEventListener("click", ({ target }) => {
        if (target instanceof HTMLButtonElement) pressed.push(target.textContent);
      });
    });
    const isOpen = (id: string) => page.$eval(`#${id}`, (element) => element.matches("[open]"));
    // Empties the list as it reads it, so each check sees only the presses since the last one.
    const readPressed = () =>
      page.evaluate(() => (window as unknown as { pressed: string[] }).pressed.splice(0));

    // The button doesn't change between the clicks, so both count.
    await page.click("#same", { count: 2 });
    assert.deepEqual(await readPressed(), ["Same", "Same"]);
    // The first click changes the label, so the second would confirm a question that nobody has
    // read. Only one press is recorded.
    await page.click("#asking", { count: 2 });
    assert.deepEqual(await readPressed(), ["Click again to delete"]);
    await page.click("#asking");
    assert.deepEqual(await readPressed(), ["Click again to delete"]);
    await page.focus("#asking");
    // A second down without an up is what a held key sends. Enter presses a button on each of
    // them, so without the rule there would be two presses.
    await page.keyboard.down("Enter");
    await page.keyboard.down("Enter");
    await page.keyboard.up("Enter");
    assert.deepEqual(await readPressed(), ["Click again to delete"]);
    // Two clicks switch the box on and off again. If the second were dropped, it would stay
    // checked.
    await page.click("#label", { count: 2 });
    assert.equal(await page.$eval("#label input", (box) => box.checked), false);

    // The second click lands on "Pay", which has only just appeared, and must not press it.
    await page.click("#opener", { count: 2 });
    assert.deepEqual(await readPressed(), ["Open"]);
    // A separate click afterwards does press it, so the button isn't blocked for good.
    await page.click("#under button");
    assert.deepEqual(await readPressed(), ["Pay"]);
    await page.keyboard.press("Escape");
    assert.equal(await isOpen("under"), false);

    // The second click falls outside the dialog and would close it if it counted.
    await page.click("#opener", { count: 2 });
    assert.equal(await isOpen("beside"), true);
    await page.click("#same");
    assert.equal(await isOpen("beside"), false);
    // Removes the added elements, so that the later subtests find the page as it was.
    await page.$eval("#clicks", (element) => element.remove());
  });

  await t.test("the context menu opens only for text", async () => {
    // dispatchEvent returns false if a listener cancelled the event, so true means that the menu
    // may open.
    const opensMenu = (selector: string) =>
      page.$eval(selector, (element) =>
        element.dispatchEvent(new MouseEvent("contextmenu", { bubbles: true, cancelable: true })),
      );
    assert.equal(await opensMenu("#field"), true);
    assert.equal(await opensMenu("#text"), false);
    // The same element gets its menu once its text is selected.
    await page.$eval("#text", (element) => getSelection()!.selectAllChildren(element));
    assert.equal(await opensMenu("#text"), true);
  });

  await t.test("grants permissions by the rules, without a prompt", async () => {
    const names = ["notifications", "camera", "microphone", "geolocation", "clipboard-read"];
    const states = await page.evaluate(async (names) => {
      const query = (name: string) => navigator.permissions.query({ name: name as PermissionName });
      const found = await Promise.all(names.map(query));
      return found.map(({ state }) => state);
    }, names);
    // In the order of the names: notifications and camera are granted, the other three denied.
    assert.deepEqual(states, ["granted", "granted", "denied", "denied", "denied"]);
  });

  await t.test("writes text from the main process to the clipboard", async () => {
    await request("desktop", "writeClipboard", 'a "secret" ü');
    await page.$eval("#field", (field) => ((field as HTMLInputElement).value = ""));
    await page.focus("#field");
    // The paste command makes the browser paste. The page couldn't read the clipboard itself, as
    // clipboard-read is denied.
    await page.keyboard.press("KeyV", { commands: ["Paste"] });
    assert.equal(
      await page.$eval("#field", (field) => (field as HTMLInputElement).value),
      'a "secret" ü',
    );
  });

  await t.test("keeps the window at its minimum size or above", async () => {
    const size = () => page.evaluate(() => [outerWidth, outerHeight]);
    const session = await page.createCDPSession();
    const { windowId } = await session.send("Browser.getWindowForTarget");
    await session.send("Browser.setWindowBounds", {
      windowId,
      bounds: { width: 500, height: 650 },
    });
    // Waits until the small size has really been set; otherwise the next line could pass on the
    // width from before the change. Then 500 grows back to 800, while the height of 650 stays.
    await until(async () => (await size())[0] === 500);
    await until(async () => (await size())[0] === 800);
    assert.deepEqual(await size(), [800, 650]);
  });
});

test("a page reaches only the hosts that it is allowed to, and otherwise not even this computer", async (t) => {
  const asked: (string | undefined)[] = [];
  // Notes the host of each request that gets through. The header lets the page read the answer, so
  // a failed fetch can't be blamed on the rules for other origins.
  const server = createServer(({ headers }, response) => {
    asked.push(headers.host);
    response.setHeader("Access-Control-Allow-Origin", "*").end();
  });
  // Port 0 makes the system pick a free one.
  await once(server.listen(0, "127.0.0.1"), "listening");
  t.after(() => server.close());
  const { port } = server.address() as AddressInfo;
  const webHost = `localhost:${port}`;
  const { page } = await startFixture(t, { webHost });
  const isAnswered = (host: string) =>
    page.evaluate(
      (url) =>
        fetch(url).then(
          ({ ok }) => ok,
          () => false,
        ),
      `http://${host}/`,
    );
  assert.equal(await isAnswered(webHost), true);
  // The same server under another name. The list of requests shows that this one never arrived,
  // not merely that its answer was withheld.
  assert.equal(await isAnswered(`127.0.0.1:${port}`), false);
  assert.deepEqual(asked, [webHost]);
});
