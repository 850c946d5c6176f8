/** Shows the relay that it is this device that speaks for a binding: 32 random bytes in unpadded base64url. */
export function createRelayOwnerSecret(randomBytes: (count: number) => Uint8Array): string {
  let bits = 0;
  let bitCount = 0;
  let secret = "";
  for (const byte of randomBytes(32)) {
    bits = (bits << 8) | byte;
    bitCount += 8;
    while (bitCount >= 6) {
      bitCount -= 6;
      secret += DIGITS[(bits >> bitCount) & 63];
    }
    bits &= (1 << bitCount) - 1;
  }
  return bitCount ? secret + DIGITS[(bits << (6 - bitCount)) & 63] : secret;
}

const DIGITS = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789-_";
