import type { Protocol } from "devtools-protocol";
import type { AppWindow } from "./browser.js";
import type { MediaType, PermissionRules } from "./desktop.js";

interface Grant {
  type: Protocol.Browser.PermissionType;
  permission: string;
  mediaType?: MediaType;
}

/** The permissions that the rules decide on. The browser denies all others. */
const GRANTS: Grant[] = [
  { type: "videoCapture", permission: "media", mediaType: "video" },
  { type: "audioCapture", permission: "media", mediaType: "audio" },
  { type: "clipboardSanitizedWrite", permission: "clipboard-sanitized-write" },
  { type: "notifications", permission: "notifications" },
];

const NO_PERMISSIONS: PermissionRules = { allowRequest: () => false, allowCheck: () => false };

/**
 * The browser has a single permission setting for all `file:` pages, so a permission is granted only while
 * every document in every window may have it.
 */
export function createPermissions() {
  let rules = NO_PERMISSIONS;
  const documents = new Map<string, string[]>();

  function isAllowed({ permission, mediaType }: Grant, requestingUrl: string): boolean {
    const mediaTypes = mediaType && [mediaType];
    return (
      rules.allowRequest(permission, { requestingUrl, mediaTypes }) &&
      rules.allowCheck(permission, { requestingUrl, mediaType })
    );
  }

  return {
    setRules: (newRules: PermissionRules) => void (rules = newRules),
    /** Called before each document loads, so that the permissions are set when its first script runs. */
    willLoad({ id, browser }: AppWindow, url: string, isFrame: boolean): void {
      documents.set(id, isFrame ? [...(documents.get(id) ?? []), url] : [url]);
      const urls = [...documents.values()].flat();
      const granted = GRANTS.filter((grant) => urls.every((url) => isAllowed(grant, url)));
      browser.tell("Browser.grantPermissions", { permissions: granted.map(({ type }) => type) });
    },
    forget: (window: AppWindow) => void documents.delete(window.id),
  };
}

export type Permissions = ReturnType<typeof createPermissions>;
