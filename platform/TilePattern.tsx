import { Image } from "expo-image";
import type { ComponentType, PropsWithChildren } from "react";
import { StyleSheet, View } from "react-native";
import {
  Defs,
  G,
  LinearGradient,
  Mask,
  RadialGradient,
  Rect,
  Stop,
  Svg,
  Image as SvgImage,
} from "react-native-svg";
import type { BundledPicture, TilePatternProps } from "./doors";

// Its types leave out that it has children.
const Definitions = Defs as ComponentType<PropsWithChildren>;

export function TilePattern(props: TilePatternProps) {
  return props.ink.length > 1 ? <ColoredTiles {...props} /> : <TintedTiles {...props} />;
}

const placesOf = ({ columns, rows, tileSize }: TilePatternProps) =>
  Array.from({ length: columns * rows }, (_, index) => ({
    x: (index % columns) * tileSize,
    y: Math.floor(index / columns) * tileSize,
  }));

function TintedTiles(props: TilePatternProps) {
  const { tile, tileSize, ink, opacity } = props;
  return (
    <View style={[StyleSheet.absoluteFill, { opacity }]}>
      {placesOf(props).map(({ x, y }) => (
        <Image
          key={`${x}:${y}`}
          source={tile}
          tintColor={ink[0]}
          contentFit="fill"
          cachePolicy="memory"
          style={{ position: "absolute", left: x, top: y, width: tileSize, height: tileSize }}
        />
      ))}
    </View>
  );
}

/** The tiles are the window through which a fall of four colours shows. */
function ColoredTiles(props: TilePatternProps) {
  const { tile, tileSize, opacity } = props;
  const [top, bottom, from, to] = props.ink;
  return (
    <Svg style={[StyleSheet.absoluteFill, { opacity }]} width="100%" height="100%">
      <Definitions>
        <Mask id="tiles">
          {placesOf(props).map(({ x, y }) => (
            <SvgImage
              key={`${x}:${y}`}
              href={tile}
              x={x}
              y={y}
              width={tileSize}
              height={tileSize}
            />
          ))}
        </Mask>
        <LinearGradient id="fall" x1="0" y1="0" x2="0" y2="1">
          <Stop offset="0" stopColor={from} />
          <Stop offset="1" stopColor={to} />
        </LinearGradient>
        <Glow id="top" y={0} color={top} />
        <Glow id="bottom" y={1} color={bottom} />
      </Definitions>
      <G mask="url(#tiles)">
        {["fall", "bottom", "top"].map((id) => (
          <Rect key={id} width="100%" height="100%" fill={`url(#${id})`} />
        ))}
      </G>
    </Svg>
  );
}

interface GlowProps {
  readonly id: string;
  readonly y: number;
  readonly color: string | undefined;
}

const Glow = ({ id, y, color }: GlowProps) => (
  <RadialGradient id={id} cx="0" cy={y} r={Math.SQRT2}>
    <Stop offset="0" stopColor={color} />
    <Stop offset="0.7" stopColor={color} stopOpacity="0" />
  </RadialGradient>
);

/** Decodes the tile, so that the first chat opens with its pattern. */
export function prepareTile(tile: BundledPicture): void {
  // A tile that can't be read now is asked for again when it is drawn.
  Image.loadAsync(tile).catch(() => undefined);
}
