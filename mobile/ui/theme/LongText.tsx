import { Text, type TextProps } from "react-native";
import { textPieces } from "../../../core/kernel/textBounds";

interface LongTextProps extends TextProps {
  readonly children: string;
}

/** A text that somebody else may have written, of any length: drawn at once, whatever it says. */
export function LongText({ children, ...text }: LongTextProps) {
  const pieces = textPieces(children);
  return (
    <Text {...text}>
      {pieces.length > 1
        ? pieces.map((piece, index) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: the pieces of one text never move
            <Text key={index} selectable={text.selectable}>
              {piece}
            </Text>
          ))
        : children}
    </Text>
  );
}
