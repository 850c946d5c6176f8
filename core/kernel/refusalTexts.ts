/** What people read when a server refuses something, by the code of the refusal. A server's own text is never shown. */
export const REFUSAL_TEXTS = {
  SAFETY_CONSENT_REQUIRED: [
    "请先到“规则与隐私”阅读并同意服务器最新的使用规则。",
    "Read and accept the server’s latest terms under “Terms and privacy” first.",
  ],
  CONTENT_FILTERED: [
    "内容未通过此服务器的发布规则，请修改后再提交。",
    "This content does not meet this server’s publication rules. Edit it before submitting again.",
  ],
  CONTENT_FILTER_UNAVAILABLE: [
    "服务器暂时无法检查内容，请稍后重试。",
    "The server cannot check content right now. Try again later.",
  ],
  CONTENT_FILTER_INPUT: [
    "内容结构过于复杂，请简化后再提交。",
    "The content structure is too complex. Simplify it before submitting again.",
  ],
  NOT_FRIEND: ["对方还不是你的好友。", "This person is not your friend yet."],
  /** In words that don't tell people that they are blocked. */
  BLOCKED_BY_PEER: ["无法与对方进行此操作。", "This isn’t possible with this person."],
  SAFETY_CHANGED: ["记录已变化，请刷新后重试。", "This record has changed. Refresh and try again."],
  SAFETY_NOT_FOUND: [
    "没有找到此记录，请检查查询凭证或原内容是否仍可用。",
    "This record was not found. Check the private receipt, or whether the original content is still available.",
  ],
  DELETION_DATA_REMAINS: [
    "关联数据尚未完成清理，不能确认删除完成。",
    "Associated data has not been cleared completely. The deletion cannot be confirmed as finished.",
  ],
  AUTH_BUSY: [
    "服务器正在处理其他登录请求，请稍后重试。",
    "The server is processing other sign-in requests. Please try again shortly.",
  ],
  AUTH_UNAVAILABLE: [
    "服务器暂时无法验证账号，请稍后重试。",
    "The server cannot verify your account right now. Please try again shortly.",
  ],
  AUTH_INVALID_CREDENTIALS: [
    "账号或密码不正确，请重新输入。",
    "The username or password is incorrect.",
  ],
  AUTH_EXPIRED: ["登录已过期，请重新登录。", "Your session expired. Please sign in again."],
  AUTH_REQUIRED: ["请先登录当前服务器。", "Sign in to this server to continue."],
  REGISTRATION_CLOSED: ["此服务器已关闭注册。", "Registration is closed on this server."],
  USERNAME_TAKEN: ["此账号已注册，请登录。", "This username is already in use."],
  DISPLAY_NAME_TAKEN: [
    "这个昵称已被使用，请换一个。",
    "This display name is already in use. Choose another.",
  ],
  USER_NOT_FOUND: ["没有找到此账号，请检查拼写。", "Account not found. Check the username."],
  RATE_LIMITED: ["操作过于频繁，请稍后重试。", "Too many requests. Please try again shortly."],
  PAYLOAD_TOO_LARGE: [
    "文件超过此服务器的单次上传大小限制，请选择较小的文件。",
    "This file exceeds the server's upload size limit. Choose a smaller file.",
  ],
  IM_UNAVAILABLE: [
    "通讯服务暂不可用，请稍后重试。",
    "Chat is temporarily unavailable. Please try again shortly.",
  ],
  IM_TIMEOUT: [
    "通讯服务响应超时，请稍后重试登录。",
    "Chat took too long to respond. Please try signing in again shortly.",
  ],
  REGISTRATION_PENDING: [
    "账号正在准备中，请保留当前内容并重试。",
    "Your account is being prepared. Sign in shortly with the same username and password.",
  ],
  USERNAME_IMMUTABLE: ["用户名不可修改。", "Usernames cannot be changed."],
  USERNAME_RANGE_EXHAUSTED: [
    "当前用户名范围已用完，请联系服务器管理员。",
    "No usernames are available in the configured range. Contact the server administrator.",
  ],
  REGISTRATION_CHANGED: [
    "注册信息已变化，请重新开始注册。",
    "Registration details changed. Start registration again.",
  ],
  SERVICE_UNAVAILABLE: [
    "服务器暂不可用，请稍后重试。",
    "The server is temporarily unavailable. Please try again shortly.",
  ],
  PROFILE_UPDATE_PENDING: [
    "上次资料更新尚未完成，请重新加载并恢复上次更新。",
    "The previous profile update is not confirmed. Reload and resume that update.",
  ],
  PROFILE_UPDATE_BUSY: [
    "资料正在更新，请稍后重新加载。",
    "Your profile is being updated. Please reload shortly.",
  ],
  AVATAR_NOT_FOUND: ["没有可用头像。", "No profile photo is available."],
  DEVICE_NOT_FOUND: ["没有找到此登录会话。", "This session was not found."],
  CURRENT_DEVICE: ["请使用退出登录结束当前会话。", "Use Sign Out to end this session."],
  CURRENT_PASSWORD_INVALID: ["当前密码不正确。", "The current password is incorrect."],
  PASSWORD_CHANGED: [
    "密码已被其他请求修改，请重新登录后重试。",
    "Your password changed elsewhere. Sign in again before retrying.",
  ],
  INVALID_CHAT_ORGANIZATION: [
    "个人分组或备注格式无效，请检查后重试。",
    "Check the folder or personal name and try again.",
  ],
  CHAT_ORGANIZATION_CONFLICT: [
    "个人分组或备注已被其他操作修改，请重新加载并检查结果。",
    "Folders or personal names changed elsewhere. Reload and review your changes.",
  ],
  CHAT_ORGANIZATION_LIMIT_EXCEEDED: [
    "个人分组或备注已达到数量上限。",
    "The folder or personal name limit has been reached.",
  ],
  CHAT_ORGANIZATION_REQUEST_REUSED: [
    "此操作标识已用于其他修改，请重新加载并检查原操作结果。",
    "This operation was used for a different change. Reload and check the original result.",
  ],
  CHAT_ORGANIZATION_UNAVAILABLE: [
    "个人分组和备注暂时无法读取或保存，请稍后重试。",
    "Folders and personal names cannot be loaded or saved right now. Please try again shortly.",
  ],
  VALIDATION_ERROR: ["输入内容不符合要求，请检查后重试。", "Check your input and try again."],
  PUSH_DEVICE_CONFLICT: [
    "通知设备登记已变化，请核对后重试。",
    "The notification device registration has changed. Check it and try again.",
  ],
  PUSH_DEVICE_REQUEST_REUSED: [
    "此操作编号已用于其他通知设备更改。",
    "This operation was used for a different notification device change.",
  ],
  PUSH_DEVICE_LIMIT_EXCEEDED: [
    "通知设备登记已达到数量上限。",
    "The notification device limit has been reached.",
  ],
  PUSH_DEVICE_PLATFORM_MISMATCH: [
    "通知设备平台与当前登录不符。",
    "The notification device does not match the platform of this sign-in.",
  ],
  PUSH_DEVICE_UNAVAILABLE: [
    "通知设备登记暂时不可用，请稍后重试。",
    "Notification device registration is temporarily unavailable. Please try again shortly.",
  ],
  MEDIA_FORBIDDEN: ["无权访问此图片。", "You do not have access to this media."],
  MEDIA_NOT_FOUND: ["图片不存在或已清理。", "This media is unavailable or has been removed."],
  MEDIA_UPLOAD_PENDING: [
    "图片仍在处理，请稍后检查上传结果。",
    "This media is still processing. Check the upload result shortly.",
  ],
  MEDIA_INVALID_IMAGE: ["图片无法读取，请选择有效的静态图片。", "Choose a valid supported image."],
  MEDIA_INVALID_ATTACHMENT: [
    "附件内容、格式或时长无效，请选择其他文件。",
    "Attachment content, format or duration is invalid. Choose another file.",
  ],
  MEDIA_QUOTA_EXCEEDED: [
    "图片存储额度不足，请稍后重试。",
    "Your media storage limit has been reached.",
  ],
  MEDIA_BUSY: [
    "正在处理其他图片，请稍后重试。",
    "Other media is being processed. Please try again shortly.",
  ],
  MEDIA_EXPIRED: ["图片上传已过期，请重新选择。", "This upload expired. Choose the media again."],
  MEDIA_UNAVAILABLE: [
    "图片服务暂不可用，请稍后重试。",
    "Media is temporarily unavailable. Please try again shortly.",
  ],
  MEDIA_STORAGE_FULL: [
    "服务器存储空间不足，请稍后重试。",
    "The server is out of storage space. Please try again later.",
  ],
  PERMANENT_MUTE_UNAVAILABLE: [
    "此服务器尚不支持永久禁言。",
    "This server does not support permanent member mutes yet.",
  ],
  PERMANENT_MUTE_DISABLED: [
    "此服务器已关闭永久禁言，请选择其他时长。",
    "Permanent mutes are disabled on this server. Choose another duration.",
  ],
} as const satisfies Readonly<Record<string, readonly [zh: string, en: string]>>;

/** Undefined for a code that this app does not know. */
export function refusalTexts(code = ""): readonly [zh: string, en: string] | undefined {
  return Object.hasOwn(REFUSAL_TEXTS, code)
    ? REFUSAL_TEXTS[code as keyof typeof REFUSAL_TEXTS]
    : undefined;
}
