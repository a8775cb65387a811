/*
 * Draws the address as an SVG picture and shows it in a modal with the address itself below. When
 * drawing fails, the user sees an error line there instead, and the address can still be read.
 */
import qrcode from "qrcode-generator";
import { useMemo } from "react";
import { errorMessage } from "../../domain/utils/errorMessage.ts";
import { ErrorLine } from "../kit/controls/ErrorLine.tsx";
import { ModalFrame } from "../kit/ModalFrame.tsx";
import "./QrModal.css";

type Props = { url: string; title?: string; hint?: string; onClose: () => void };

/** Shows an address so that the camera of a phone can read it. */
export function QrModal({ url, title = "QR-код", hint, onClose }: Props) {
  // Drawn again only when the address changes, not at each render of the parent.
  const picture = useMemo(() => drawCode(url), [url]);
  return (
    <ModalFrame title={title} width={380} onClose={onClose}>
      <div className="qr-code">
        {picture ? (
          <img src={picture} alt="QR-код ссылки" />
        ) : (
          <ErrorLine>Не удалось построить QR-код</ErrorLine>
        )}
        {hint && <p>{hint}</p>}
        <p className="note ellipsis">{url}</p>
      </div>
    </ModalFrame>
  );
}

/** Null for an address that is too long. */
function drawCode(url: string) {
  try {
    // Type 0 lets the library take the smallest code that holds the data; "M" is the medium level
    // of error correction.
    const code = qrcode(0, "M");
    code.addData(url);
    code.make();
    const svg = code.createSvgTag({ cellSize: 6, margin: 2, scalable: true });
    // The markup must be encoded: a bare "#" in it would end the data address early.
    return `data:image/svg+xml,${encodeURIComponent(svg)}`;
  } catch (error) {
    console.warn("[QrModal] generate failed:", errorMessage(error));
    return null;
  }
}
