import { memo } from "react";
import { View } from "react-native";
import { lineIconSource } from "../../ui/icons/iconSources";
import { NativeImage } from "../../ui/icons/NativeImage";
import { decoration } from "../../ui/theme/hidden";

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
        source={lineIconSource(read ? DOUBLE : SINGLE, 2, size, color)}
        style={{ width: size, height: size }}
        memoryCache
      />
    </View>
  );
});
