/** The whole toolkit of a screen, from one place. */
export { selectMessageTime } from "../../core/index";
export { Action, type ActionProps } from "./Action";
export { Avatar, type AvatarProps } from "./Avatar";
export { Empty, type EmptyProps } from "./Empty";
export { Field, type FieldProps, NativeDraftField } from "./Field";
export {
  Feedback,
  FeedbackCard,
  FeedbackLayer,
  FeedbackNotice,
  type FeedbackProps,
  MotionModal,
  type Prompt,
  type PromptButton,
  usePrompt,
} from "./feedback";
export { Header, type HeaderProps } from "./Header";
export { HeaderButton, type HeaderButtonProps } from "./HeaderButton";
export { IconBadge, type IconBadgeProps } from "./IconBadge";
export { type GlyphName, NativeIcon, type NativeIconProps } from "./NativeIcon";
export { PreferenceSwitch, type PreferenceSwitchProps } from "./PreferenceSwitch";
export { ProfileRow, Row, type RowProps } from "./Row";
export { SearchField, type SearchFieldProps } from "./SearchField";
export { Section, type SectionProps } from "./Section";
export { SegmentedControl, type SegmentedControlProps } from "./SegmentedControl";
export { s } from "./styles";
export { TabIcon, type TabIconProps } from "./TabIcon";
export { ThemeContext, useTheme } from "./ThemeContext";
export { errorText, messageText, PHASE_LABELS } from "./texts";
export { darkTheme, lightTheme, type MobileTheme, resolveMobileTheme } from "./theme";
