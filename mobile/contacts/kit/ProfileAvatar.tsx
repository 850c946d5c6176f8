import type { User } from "../../../core/kernel/signInRecords";
import { Avatar } from "../../ui/Avatar";
import { useProduct } from "../../ui/page/productContext";

export interface ProfileAvatarProps {
  readonly user: Pick<User, "displayName" | "openImUserId" | "avatarVersion">;
  readonly size?: number;
}

/** The picture of an account whose record is at hand: without a photo nothing is asked of the server. */
export function ProfileAvatar({ user, size = 112 }: ProfileAvatarProps) {
  const { active } = useProduct();
  return (
    <Avatar
      name={user.displayName}
      userId={user.openImUserId}
      version={user.avatarVersion}
      size={size}
      enabled={user.avatarVersion !== undefined}
      readEnabled={active}
    />
  );
}
