import { CoreError } from "../kernel/CoreError";
import type { ApiError } from "../kernel/signInRecords";

/** What the user reads for a refusal of the server; the server's own text is never shown. */
const TEXTS: Readonly<Record<string, string>> = {
  SAFETY_CONSENT_REQUIRED: "请先到“规则与隐私”阅读并同意服务器最新的使用规则。",
  CONTENT_FILTERED: "内容未通过此服务器的发布规则，请修改后再提交。",
  CONTENT_FILTER_UNAVAILABLE: "服务器暂时无法检查内容，请稍后重试。",
  CONTENT_FILTER_INPUT: "内容结构过于复杂，请简化后再提交。",
  NOT_FRIEND: "对方还不是你的好友。",
  SAFETY_CHANGED: "记录已变化，请刷新后重试。",
  SAFETY_NOT_FOUND: "没有找到此记录，请检查查询凭证或原内容是否仍可用。",
  DELETION_DATA_REMAINS: "关联数据尚未完成清理，不能确认删除完成。",
  AUTH_BUSY: "服务器正在处理其他登录请求，请稍后重试。",
  AUTH_UNAVAILABLE: "服务器暂时无法验证账号，请稍后重试。",
  AUTH_INVALID_CREDENTIALS: "账号或密码不正确，请重新输入。",
  AUTH_EXPIRED: "登录已过期，请重新登录。",
  AUTH_REQUIRED: "请先登录当前服务器。",
  REGISTRATION_CLOSED: "此服务器已关闭注册。",
  USERNAME_TAKEN: "此账号已注册，请登录。",
  DISPLAY_NAME_TAKEN: "这个昵称已被使用，请换一个。",
  USER_NOT_FOUND: "没有找到此账号，请检查拼写。",
  RATE_LIMITED: "操作过于频繁，请稍后重试。",
  PAYLOAD_TOO_LARGE: "文件超过此服务器的单次上传大小限制，请选择较小的文件。",
  IM_UNAVAILABLE: "通讯服务暂不可用，请稍后重试。",
  IM_TIMEOUT: "通讯服务响应超时，请稍后重试登录。",
  REGISTRATION_PENDING: "账号正在准备中，请保留当前内容并重试。",
  USERNAME_IMMUTABLE: "用户名不可修改。",
  USERNAME_RANGE_EXHAUSTED: "当前用户名范围已用完，请联系服务器管理员。",
  REGISTRATION_CHANGED: "注册信息已变化，请重新开始注册。",
  SERVICE_UNAVAILABLE: "服务器暂不可用，请稍后重试。",
  PROFILE_UPDATE_PENDING: "上次资料更新尚未完成，请重新加载并恢复上次更新。",
  PROFILE_UPDATE_BUSY: "资料正在更新，请稍后重新加载。",
  AVATAR_NOT_FOUND: "没有可用头像。",
  DEVICE_NOT_FOUND: "没有找到此登录会话。",
  CURRENT_DEVICE: "请使用退出登录结束当前会话。",
  CURRENT_PASSWORD_INVALID: "当前密码不正确。",
  PASSWORD_CHANGED: "密码已被其他请求修改，请重新登录后重试。",
  INVALID_CHAT_ORGANIZATION: "个人分组或备注格式无效，请检查后重试。",
  CHAT_ORGANIZATION_CONFLICT: "个人分组或备注已被其他操作修改，请重新加载并检查结果。",
  CHAT_ORGANIZATION_LIMIT_EXCEEDED: "个人分组或备注已达到数量上限。",
  CHAT_ORGANIZATION_REQUEST_REUSED: "此操作标识已用于其他修改，请重新加载并检查原操作结果。",
  CHAT_ORGANIZATION_UNAVAILABLE: "个人分组和备注暂时无法读取或保存，请稍后重试。",
  VALIDATION_ERROR: "输入内容不符合要求，请检查后重试。",
  PUSH_DEVICE_CONFLICT: "通知设备登记已变化，请核对后重试。",
  PUSH_DEVICE_REQUEST_REUSED: "此操作编号已用于其他通知设备更改。",
  PUSH_DEVICE_LIMIT_EXCEEDED: "通知设备登记已达到数量上限。",
  PUSH_DEVICE_PLATFORM_MISMATCH: "通知设备平台与当前登录不符。",
  PUSH_DEVICE_UNAVAILABLE: "通知设备登记暂时不可用，请稍后重试。",
  MEDIA_FORBIDDEN: "无权访问此图片。",
  MEDIA_NOT_FOUND: "图片不存在或已清理。",
  MEDIA_UPLOAD_PENDING: "图片仍在处理，请稍后检查上传结果。",
  MEDIA_INVALID_IMAGE: "图片无法读取，请选择有效的静态图片。",
  MEDIA_INVALID_ATTACHMENT: "附件内容、格式或时长无效，请选择其他文件。",
  MEDIA_QUOTA_EXCEEDED: "图片存储额度不足，请稍后重试。",
  MEDIA_BUSY: "正在处理其他图片，请稍后重试。",
  MEDIA_EXPIRED: "图片上传已过期，请重新选择。",
  MEDIA_UNAVAILABLE: "图片服务暂不可用，请稍后重试。",
  MEDIA_STORAGE_FULL: "服务器存储空间不足，请稍后重试。",
};

export function serverRefusal(status: number, error: ApiError | undefined): CoreError {
  const text =
    (error && Object.hasOwn(TEXTS, error.code) ? TEXTS[error.code] : undefined) ??
    (status === 413 ? TEXTS.PAYLOAD_TOO_LARGE : undefined) ??
    "服务器请求失败，请根据提示重试。";
  return new CoreError("HTTP_ERROR", text, refusalDetails(status, error));
}

export function refusalDetails(status: number, error: ApiError | undefined) {
  return { status, serverCode: error?.code, requestId: error?.requestId };
}

/** The answers by which a server says that a sign-in is over. */
export function isSessionDenial(
  status: number | undefined,
  serverCode: string | undefined,
): boolean {
  return (
    (status === 401 && (serverCode === "AUTH_EXPIRED" || serverCode === "AUTH_REQUIRED")) ||
    (status === 403 && serverCode === "ACCOUNT_DISABLED")
  );
}

export function isSessionDenialFailure(failure: unknown): boolean {
  return (
    failure instanceof CoreError &&
    failure.code === "HTTP_ERROR" &&
    isSessionDenial(failure.status, failure.serverCode)
  );
}

/** True for the answer of a server that does not know the route. */
export function isMissingRoute(failure: unknown): boolean {
  return (
    failure instanceof CoreError && failure.status === 404 && failure.serverCode === "NOT_FOUND"
  );
}
