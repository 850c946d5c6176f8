import { memo } from "react";
import { View } from "react-native";
import { cleanColor, svgUri } from "../../ui/icons/encodeSvg";
import { NativeImage } from "../../ui/icons/NativeImage";
import { decoration } from "../../ui/theme/hidden";

const CACHE_SIZE = 64;
const sources = new Map<string, string>();

const SINGLE = '<polyline points="20 6 9 17 4 12"/>';
const DOUBLE = '<polyline points="18 6 7 17 2 12"/><polyline points="22 10 14.5 17.5 13 16"/>';

export interface ReceiptCheckProps {
  /** Two ticks in place of one. */
  readonly read: boolean;
  readonly color: string;
  readonly size?: number;
}

export const ReceiptCheck = memo(function ReceiptCheck({
  read,
  color,
  size = 18,
}: ReceiptCheckProps) {
  return (
    <View {...decoration}>
      <NativeImage
        source={checkSource(read, cleanColor(color), size)}
        style={{ width: size, height: size }}
        memoryCache
      />
    </View>
  );
});

function checkSource(read: boolean, color: string, size: number): string {
  const key = `${read ? 1 : 0}:${size}:${color}`;
  const known = sources.get(key);
  if (known !== undefined) return known;
  const source = svgUri(
    `<svg xmlns="http://www.w3.org/2000/svg" width="${size}" height="${size}" viewBox="0 0 24 24" fill="none" stroke="${color}" stroke-width="2" stroke-linecap="round" stroke-linejoin="round">${read ? DOUBLE : SINGLE}</svg>`,
  );
  if (sources.size >= CACHE_SIZE) sources.clear();
  sources.set(key, source);
  return source;
}
