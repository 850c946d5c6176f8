import { createContext, useContext } from "react";
import { darkTheme, type MobileTheme } from "./theme";

export const ThemeContext = createContext<MobileTheme>(darkTheme);

export const useTheme = (): MobileTheme => useContext(ThemeContext);
