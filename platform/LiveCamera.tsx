import type { ComponentType } from "react";
import type { LiveCameraProps } from "./liveCameraDoor";

/** A phone has a camera app of its own. */
export const LiveCamera: ComponentType<LiveCameraProps> | undefined = undefined;
