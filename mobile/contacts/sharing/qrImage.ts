import qrcode from "qrcode-generator";

export interface QrImageSize {
  /** Pixels of one module. */
  readonly module: number;
  /** Pixels around the code. */
  readonly margin: number;
}

const CARD: QrImageSize = { module: 5, margin: 20 };

/** A picture of the QR code of a text, as an address; undefined when the text is too long for one. */
export function qrImage(text: string, { module, margin }: QrImageSize = CARD): string | undefined {
  try {
    const code = qrcode(0, "M");
    code.addData(text, "Byte");
    code.make();
    return code.createDataURL(module, margin);
  } catch {
    return undefined;
  }
}
