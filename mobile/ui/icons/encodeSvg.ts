const alphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";

/** Base64 of a text in which every character is one byte, as markup is. */
export function encodeSvg(text: string): string {
  let encoded = "";
  for (let at = 0; at < text.length; at += 3) {
    const left = text.length - at;
    const bits =
      (text.charCodeAt(at) << 16) |
      ((left > 1 ? text.charCodeAt(at + 1) : 0) << 8) |
      (left > 2 ? text.charCodeAt(at + 2) : 0);
    encoded += alphabet.charAt(bits >> 18) + alphabet.charAt((bits >> 12) & 63);
    encoded += left > 1 ? alphabet.charAt((bits >> 6) & 63) : "=";
    encoded += left > 2 ? alphabet.charAt(bits & 63) : "=";
  }
  return encoded;
}

/** Keeps a colour text from ending the attribute that it is written into. */
export const cleanColor = (color: string): string => color.replace(/[^A-Za-z0-9 #(),.%-]/g, "");

export const svgUri = (markup: string): string => `data:image/svg+xml;base64,${encodeSvg(markup)}`;
