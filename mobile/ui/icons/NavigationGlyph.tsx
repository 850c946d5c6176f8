/*
 * Draws its marks from absolutely placed views whose borders are the strokes. The function pieces
 * describes a mark on a grid of 24 units and scales it, and the component adds the border colour.
 * The box is fixed to left-to-right, which keeps left and right from being swapped in a
 * right-to-left layout.
 */
import { View, type ViewStyle } from "react-native";
import { decoration } from "../theme/hidden";
import { useTheme } from "../theme/ThemeContext";
import { iconColor } from "../theme/theme";

export interface NavigationGlyphProps {
  readonly name: "search" | "scan" | "qr" | "chevron-left" | "chevron-right";
  readonly size: number;
  readonly color: string;
}

/** The marks of navigation, drawn from plain views: they are there in the first frame. */
export function NavigationGlyph({ name, size, color }: NavigationGlyphProps) {
  const drawn = iconColor(useTheme(), color);
  return (
    <View
      {...decoration}
      style={{ width: size, height: size, pointerEvents: "none", direction: "ltr" }}
    >
      {pieces(name, size / 24).map(({ key, ...piece }) => (
        <View key={key} style={[{ position: "absolute", borderColor: drawn }, piece]} />
      ))}
    </View>
  );
}

/**
 * The key travels with the style and is split off again before the style is applied.
 */
type Piece = ViewStyle & { readonly key: string };

function pieces(name: NavigationGlyphProps["name"], u: number): Piece[] {
  // u is one grid unit in points: at size 48 it is 2, and a stroke is 3.2 thick.
  const s = 1.6 * u;
  const at = (key: string, x: number, y: number, width: number, height: number): Piece => ({
    key,
    left: x * u,
    top: y * u,
    width: width * u,
    height: height * u,
  });
  // Of borders too: where the system chooses the colours, a background has that of the page.
  const bar = (key: string, x: number, y: number, length: number): Piece => ({
    ...at(key, x, y, length, 0),
    borderTopWidth: s,
  });
  // Unturned, the angle points to the top left. Turning about the centre takes it to the top right
  // with 90, the bottom left with -90 and the bottom right with 180.
  const corner = (key: string, x: number, y: number, turn: number): Piece => ({
    ...at(key, x, y, 5, 5),
    borderLeftWidth: s,
    borderTopWidth: s,
    borderTopLeftRadius: s,
    transform: [{ rotate: `${turn}deg` }],
  });
  const square = (key: string, x: number, y: number): Piece => ({
    ...at(key, x, y, 6.5, 6.5),
    borderWidth: s,
    borderRadius: u,
  });

  // The handle lies flat and turns about its middle, so it runs from about (16, 16) at the ring to
  // (21, 21).
  if (name === "search") {
    return [
      { ...at("ring", 2.5, 2.5, 15.5, 15.5), borderWidth: s, borderRadius: 8 * u },
      {
        ...bar("handle", 15, 17.5, 7),
        borderRadius: s,
        transform: [{ rotate: "45deg" }],
      },
    ];
  }
  // The beam starts at 11.2 because half its thickness, 0.8, brings its middle to 12.
  if (name === "scan") {
    return [
      corner("top-left", 3, 3, 0),
      corner("top-right", 16, 3, 90),
      corner("bottom-left", 3, 16, -90),
      corner("bottom-right", 16, 16, 180),
      bar("beam", 7, 11.2, 10),
    ];
  }
  // The dot is filled by borders alone: two of one unit meet in a box of two.
  if (name === "qr") {
    return [
      square("top-left", 2.5, 2.5),
      square("top-right", 15, 2.5),
      square("bottom-left", 2.5, 15),
      corner("bracket", 15, 15, 0),
      { ...at("dot", 19.5, 19.5, 2, 2), borderWidth: u, borderRadius: s },
      bar("flat", 10, 10, 3),
      { ...at("tall", 12, 11, 0, 3), borderLeftWidth: s },
    ];
  }
  // Only the chevrons are left here. Turning by 45 degrees swings the lower left corner to the
  // left, by -135 to the right.
  return [
    {
      ...at("chevron", 7.5, 6.5, 11, 11),
      borderLeftWidth: s,
      borderBottomWidth: s,
      transform: [{ rotate: name === "chevron-left" ? "45deg" : "-135deg" }],
    },
  ];
}
