/**
 * The line that an address belongs to. One IPv6 line has countless addresses, and up to 65,536 networks: all begin
 * with the same three groups.
 */
export function networkOf(address: string): string {
  if (address.includes(".")) return address;
  const [start = ""] = address.split("::", 1);
  return address && [...start.split(":").filter(Boolean), "0", "0", "0"].slice(0, 3).join(":");
}
