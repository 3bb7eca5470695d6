/*
 * Checks the two permission functions, allowRequest and allowCheck, against one page of the
 * application and one foreign page. Both have to give the same verdict for the same permission,
 * although a request carries a list of media types and a check a single one.
 */
import assert from "node:assert/strict";
import { test } from "node:test";
import { pathToFileURL } from "node:url";
import { RENDERER_DIR } from "../../../app/main/window/app-pages.js";
import { allowCheck, allowRequest } from "../../../app/main/window/permissions.js";
import type { MediaType } from "../../../app/shell/index.js";

const requestingUrl = `${pathToFileURL(RENDERER_DIR).href}/index.html`;
const foreignUrl = "https://example.com/";

test("a page may use the camera, write to the clipboard and show notifications, but nothing else", () => {
  // One forbidden type spoils the whole request, so video together with audio is refused. An empty
  // list needs its own case, since a test that every type is video would be true for it.
  const media: [MediaType[] | undefined, boolean][] = [
    [["video"], true],
    [["audio", "video"], false],
    [["audio"], false],
    [[], false],
    [undefined, false],
  ];
  for (const [mediaTypes, allowed] of media) {
    assert.equal(allowRequest("media", { requestingUrl, mediaTypes }), allowed, String(mediaTypes));
  }
  assert.equal(allowCheck("media", { requestingUrl, mediaType: "video" }), true);
  assert.equal(allowCheck("media", { requestingUrl, mediaType: "audio" }), false);
  assert.equal(allowCheck("media", { requestingUrl }), false);

  const others = {
    "clipboard-sanitized-write": true,
    notifications: true,
    "clipboard-read": false,
  };
  for (const [permission, allowed] of Object.entries(others)) {
    for (const verdict of [allowRequest, allowCheck]) {
      assert.equal(verdict(permission, { requestingUrl }), allowed, permission);
      assert.equal(verdict(permission, { requestingUrl: foreignUrl }), false, permission);
      // Without a URL the caller can't be recognized, so even permissions that application pages
      // have are refused.
      assert.equal(verdict(permission, {}), false, permission);
    }
  }
});

test("a foreign page gets no camera", () => {
  assert.equal(allowRequest("media", { requestingUrl: foreignUrl, mediaTypes: ["video"] }), false);
  assert.equal(allowCheck("media", { requestingUrl: foreignUrl, mediaType: "video" }), false);
});
