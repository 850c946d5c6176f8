import qrcode from "qrcode-generator";

const MODULE_PX = 5;
const MARGIN_PX = 20;

/** A picture of the QR code of a text, as an address; undefined when the text is too long for one. */
export function qrImage(text: string): string | undefined {
  try {
    const code = qrcode(0, "M");
    code.addData(text, "Byte");
    code.make();
    return code.createDataURL(MODULE_PX, MARGIN_PX);
  } catch {
    return undefined;
  }
}
