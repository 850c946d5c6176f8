import type { CameraDoor } from "./cameraDoor";

/** A browser asks for itself when the picture starts. */
export const camera: CameraDoor = { allow: async () => true, capture: undefined };
