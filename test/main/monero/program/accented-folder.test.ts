/*
 * Runs the application with its data below a folder named José and a substitute wallet program set
 * to read a code page. A wallet is created, closed and opened again by name through the
 * application's requests, which works only if both sides mean the same folder.
 */
import assert from "node:assert/strict";
import { mkdirSync } from "node:fs";
import path from "node:path";
import { test } from "node:test";
import { moneroIsMissing } from "../../../../peers/monero/index.js";
import { provideMisbehavingProgram } from "../../../../peers/monero/stand-in.js";
import { temporaryFolder } from "../../../support/temporary-folder.js";

test(
  "a wallet is created and found again below a folder with an accent in its name",
  { skip: moneroIsMissing },
  async () => {
    const home = path.join(temporaryFolder(), "José");
    mkdirSync(home);
    const standIn = await provideMisbehavingProgram({ readsCodePage: true });
    // Must come before the application is loaded, since that is when it looks up its folders.
    Object.assign(process.env, standIn.env, { ZUDERUD_EVIDUV_DATA: home });
    // Static imports would be evaluated before the body of the test, and so before the data folder
    // is set.
    const { startApplication } = await import("../requests/support.js");
    const { request } = await import("../../../support/request.js");
    const application = await startApplication({ program: standIn.program });
    try {
      const wallet = { filename: "savings", password: "correct horse" };
      await application.start();
      const { walletFile } = await request("monero:createWallet", wallet);
      // Shows that the wallet really lies below the accented folder, as the test would otherwise
      // prove nothing.
      assert.ok(walletFile.startsWith(home));
      await request("monero:closeWallet");
      assert.ok((await request("monero:openWallet", wallet)).ok);
    } finally {
      await application.stop();
    }
  },
);
