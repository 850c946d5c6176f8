import { View, type ViewProps } from "react-native";
import { beginRowTouch, endRowTouch } from "./stillRows";

const end = () => endRowTouch(0);

/** The place of a row in a list. A phone's screen reader goes by where rows are on the screen. */
export function ListCell(props: ViewProps) {
  return <View {...props} onTouchStart={beginRowTouch} onTouchEnd={end} onTouchCancel={end} />;
}
