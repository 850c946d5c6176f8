import { StyleSheet, View } from "react-native";
import type { COLOR_SCHEMES } from "../../../core/kernel/appearance";
import { Gradient } from "../../../platform/Gradient";
import { NativeIcon } from "../../ui/icons/NativeIcon";
import { Tile, type TileProps } from "./TileGrid";

export interface SchemeTileProps extends Omit<TileProps, "title" | "framed" | "children"> {
  readonly scheme: (typeof COLOR_SCHEMES)[number];
}

export function SchemeTile({ scheme, ...tile }: SchemeTileProps) {
  return (
    <Tile {...tile} title={scheme.title} framed>
      <View style={styles.disc}>
        <Gradient
          colors={scheme.swatch}
          stops={[0, 0.54, 1]}
          from={[0.18, 0]}
          to={[0.82, 1]}
          style={StyleSheet.absoluteFill}
        />
        {tile.selected ? <NativeIcon name="check" size={20} color={scheme.onSwatch} /> : null}
      </View>
    </Tile>
  );
}

const styles = StyleSheet.create({
  disc: {
    width: 42,
    height: 42,
    borderRadius: 21,
    overflow: "hidden",
    alignItems: "center",
    justifyContent: "center",
  },
});
