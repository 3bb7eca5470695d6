import assert from "node:assert/strict";
import { test } from "node:test";
import { createFolders } from "../../app/shell/folders.js";

test("drives of Windows have the capital letter that the browser gives them", () => {
  const sources = { appName: "Wallet", isPackaged: false, application: "d:\\source" };
  const given = { ...sources, env: { ZUDERUD_EVIDUV_DATA: "c:\\data" } };
  const folders = createFolders({ ...given, platform: "win32" });
  assert.match(folders.getFolder("userData"), /^C:\\data.Wallet$/);
  assert.equal(folders.getFolder("application"), "D:\\source");
  folders.setUserDataFolder("e:\\data");
  assert.equal(folders.getFolder("userData"), "E:\\data");

  assert.equal(createFolders({ ...given, platform: "linux" }).getFolder("appData"), "c:\\data");
});
