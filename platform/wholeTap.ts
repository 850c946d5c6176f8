import type { ViewProps } from "react-native";

/** For a control that acts as soon as the finger lifts: on a phone nothing follows after that. */
export const wholeTap: ViewProps = {};
