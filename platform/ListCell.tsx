import { View } from "react-native";

/** The place of a row in a list. A phone's screen reader goes by where rows are on the screen. */
export const ListCell = View;
