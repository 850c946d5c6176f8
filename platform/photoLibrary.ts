import { launchImageLibraryAsync } from "expo-image-picker";
import type { PhotoLibraryDoor } from "./photoLibraryDoor";
import { pickedAsset } from "./pickedAsset";

export const photoLibrary: PhotoLibraryDoor = {
  async pick(kind, most) {
    const { assets } = await launchImageLibraryAsync({
      mediaTypes: kind === "image" ? ["images"] : ["videos"],
      quality: 1,
      ...(most > 1 && {
        allowsMultipleSelection: true,
        selectionLimit: most,
        orderedSelection: true,
      }),
    });
    return Promise.all((assets ?? []).map(pickedAsset));
  },
};
