import assert from "node:assert/strict";
import { X509Certificate } from "node:crypto";
import { once } from "node:events";
import { readFileSync } from "node:fs";
import { createServer } from "node:https";
import type { AddressInfo } from "node:net";
import { test } from "node:test";
import tls from "node:tls";
import { fileURLToPath } from "node:url";
import { trustSystemCertificates } from "../../../app/main/application/system-certificates.js";

const certificateFile = fileURLToPath(
  new URL("../../../peers/electrum/certificate.pem", import.meta.url),
);

const getFingerprints = (certificates: readonly string[]) =>
  certificates.map((certificate) => new X509Certificate(certificate).fingerprint256);
const getCertificates = Reflect.get(tls, "getCACertificates") as (() => string[]) | undefined;
const skip =
  (!("setDefaultCACertificates" in tls) && "This Node can't use the system's certificates") ||
  (process.platform !== "linux" && "Only on Linux can a test replace the system's certificates");

test(
  "a certificate that only the system has is accepted beside Node's own",
  { skip },
  async (t) => {
    const pem = readFileSync(certificateFile);
    const server = createServer({ key: pem, cert: pem }, (_request, response) =>
      response.end("ok"),
    );
    await once(server.listen(0, "127.0.0.1"), "listening");
    t.after(() => server.close());
    const address = `https://127.0.0.1:${(server.address() as AddressInfo).port}`;
    await assert.rejects(fetch(address));

    process.env.SSL_CERT_FILE = certificateFile;
    await trustSystemCertificates();
    assert.equal(await (await fetch(address)).text(), "ok");
    const accepted = getFingerprints(getCertificates!());
    const own = getFingerprints(tls.rootCertificates);
    assert.deepEqual(
      own.filter((fingerprint) => !accepted.includes(fingerprint)),
      [],
    );
  },
);
