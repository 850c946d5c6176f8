/*
 * Draws the icon of a tab through NativeIcon; the selected tab gets the filled form and onAccent,
 * the others the outline and secondary.
 */
import { useTheme } from "../theme/ThemeContext";
import { NativeIcon } from "./NativeIcon";

export interface TabIconProps {
  readonly kind: "chats" | "contacts" | "settings";
  readonly selected: boolean;
}

export function TabIcon({ kind, selected }: TabIconProps) {
  const theme = useTheme();
  return (
    <NativeIcon
      name={kind === "chats" ? "chat" : kind}
      size={24}
      color={selected ? theme.onAccent : theme.secondary}
      selected={selected}
    />
  );
}
