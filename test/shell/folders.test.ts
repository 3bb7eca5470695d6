/*
 * Creates the folders from paths with lower-case drive letters, with the platform passed in so
 * that the test runs on any system, and expects upper case for Windows alone.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { createFolders } from "../../app/shell/folders.js";

test("writes Windows drive letters in upper case, as the browser does", () => {
  const sources = { appName: "Wallet", isPackaged: false, application: "d:\\source" };
  const given = { ...sources, env: { ZUDERUD_EVIDUV_DATA: "c:\\data" } };
  const folders = createFolders({ ...given, platform: "win32" });
  // The dot before the name accepts either separator.
  assert.match(folders.getFolder("userData"), /^C:\\data.Wallet$/);
  assert.equal(folders.getFolder("application"), "D:\\source");
  folders.setUserDataFolder("e:\\data");
  assert.equal(folders.getFolder("userData"), "E:\\data");

  assert.equal(createFolders({ ...given, platform: "linux" }).getFolder("appData"), "c:\\data");
});
