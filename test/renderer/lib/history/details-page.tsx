// The details of two transactions, one with an explorer and one without, for the tests' page.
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
