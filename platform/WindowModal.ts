import { Modal } from "react-native";

export const WindowModal = Modal;
