// What the test puts into a page: the details of a transaction with an explorer, and of one without.
import { render } from "preact";
import { CopyableDetail, ExplorerButton } from "../../../../app/renderer/lib/history/tx-details.js";

export function showDetails(urls: string[]): void {
  const details = urls.map((url) => (
    <CopyableDetail title="Explorer URL" text={url} copyLabel="Copy explorer link">
      <ExplorerButton url={url} />
    </CopyableDetail>
  ));
  render(details, document.body);
}
