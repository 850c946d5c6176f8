/** English of the codes that the client alone raises. */
export const clientErrorTexts: ReadonlyMap<string, string> = new Map([
  ["GROUP_JOIN_RULE_CHANGED", "Group info has changed. Review it before continuing."],
  [
    "GROUP_INVITATION_READ_FAILED",
    "Group details could not be checked. No invitations were sent. Try sending again.",
  ],
  ["GROUP_MEMBER_PAGE_CHANGED", "The group member directory changed. Reload the search."],
  ["MEDIA_PREPARATION_EXPIRED", "This upload expired. Retry using the same file."],
  ["REGISTRATION_UNCONFIRMED", "The server returned an invalid response. Please try again."],
  ["INVALID_SERVER_ORIGIN", "Enter a valid server address."],
  ["INSECURE_ENDPOINT", "A secure server connection is required."],
  [
    "SERVER_CERTIFICATE_INVALID",
    "The server certificate could not be verified. Check the address or contact the server administrator.",
  ],
  ["INVALID_RESPONSE", "The server returned an invalid response. Please try again."],
  ["INCOMPATIBLE_INSTANCE", "This server requires a newer app. Update Pelio Chat and try again."],
  ["REQUEST_TIMEOUT", "The request timed out. Check the result before retrying."],
  ["REQUEST_CANCELLED", "The request was cancelled."],
  ["NETWORK_ERROR", "Unable to connect. Check your connection and try again."],
  ["REDIRECT_REJECTED", "The server redirected the request to an untrusted address."],
  ["HTTP_ERROR", "The server could not complete the request. Please try again."],
  ["STALE_SESSION", "Your session has changed. Open the page again to continue."],
  ["IM_NOT_READY", "Chat is still connecting. Please try again shortly."],
  ["IM_FAILURE", "The chat operation could not be completed. Check the result before retrying."],
  ["CLEANUP_FAILED", "Unable to finish signing out. Please try again."],
  ["INVALID_CONTACT", "Check the contact details and try again."],
  ["INVALID_GROUP", "Check the group details and try again."],
  ["INVALID_MESSAGE", "This message could not be processed."],
]);

/** English of failure messages that say more than their code. */
export const knownMessageTexts: ReadonlyMap<string, string> = new Map([
  ["收到一条新消息", "You have a new message"],
  [
    "本机保存的登录尚未确认清除，重新登录时会再试一次。",
    "Your saved sign-in could not be cleared. Signing in again will retry.",
  ],
  [
    "发送结果待核对。你在同一群内每分钟可提及所有人一次，请先查看群消息再重试。",
    "Delivery is unconfirmed. You can mention all members in this group once per minute. Check the chat before retrying.",
  ],
  [
    "服务器身份已变化或未确认，请重新选择并确认服务器。",
    "The server identity changed or could not be confirmed. Choose and confirm the server again.",
  ],
  ["分组名称、标识或目标重复，请调整后重试。", "Choose a different folder name."],
  ["群邀请已失效。", "This group invitation is no longer valid."],
  ["没有找到此群组，请刷新群组列表。", "Group not found. Refresh the group list."],
  ["原消息已删除、撤回或不可访问。", "Original message unavailable"],
  [
    "服务器身份已变化或未确认，请重新选择并确认服务器。刚才的注册或登录可能已在实际服务器完成。",
    "The server identity changed or could not be confirmed. Choose and confirm the server again. Registration or sign-in may already have completed on the responding server.",
  ],
  ["当前服务器尚未启用群提及消息。", "This server has not enabled group mentions."],
  [
    "只有群主或管理员可以提及所有人。",
    "Only the group owner or an administrator can mention all members.",
  ],
  [
    "提及所有人过于频繁，请稍后再试。",
    "You are mentioning all members too frequently. Please try again later.",
  ],
  [
    "选中成员已不在群中，请重新选择。",
    "A selected member has left the group. Choose the members again.",
  ],
  [
    "待发送消息的提及对象已变化。",
    "The mention targets changed. Review the message before sending.",
  ],
  ["提及位置已变化，请重新选择。", "The mention position changed. Select the member again."],
  ["此服务器需要更新后才能单独保存这项设置。", "Update this server to save an individual setting."],
  [
    "当前服务器需要升级后才能完整搜索大群成员。",
    "This server needs an update before you can search all members of a large group.",
  ],
  ["当前服务器尚未启用完整群成员搜索。", "This server has not enabled full group member search."],
  [
    "邀请属于其他服务器，请先切换服务器。",
    "This invitation belongs to another server. Switch servers first.",
  ],
  [
    "此联系人属于其他服务器，请先切换服务器。",
    "This contact belongs to another server. Switch servers first.",
  ],
  ["群成员搜索目录已变化，请重新加载。", "The group member directory changed. Reload the search."],
  [
    "草稿超过 20,000 字，请缩短后再发送。",
    "Shorten your draft to 20,000 characters before sending.",
  ],
  ["无法打开相机，请检查相机权限后重试。", "Camera unavailable. Check permission and try again."],
  [
    "系统相册未能完成选择。请检查照片与视频权限，或重新选择文件。",
    "The photo library could not complete your selection. Check photo and video permissions, or choose the file again.",
  ],
  [
    "请选择 JPEG、PNG 或 WebP 静态图片。GIF 请从表情面板选择。",
    "Choose a JPEG, PNG or static WebP photo. Choose GIFs from the emoji panel.",
  ],
  ["请选择 MP4 或 WebM 视频。", "Choose an MP4 or WebM video."],
  ["一次最多选择 10 张图片。", "Choose up to 10 photos at a time."],
  ["文件已发生变化，请重新选择。", "The file changed. Please choose it again."],
  ["文件为空，请重新选择。", "This file is empty. Choose another file."],
  [
    "头像请选择 5 MB 以内的 JPEG、PNG 或 WebP 图片。",
    "Choose a JPEG, PNG or WebP profile photo up to 5 MB.",
  ],
  [
    "未取得麦克风权限。请在系统设置中允许录音后重试。",
    "Allow microphone access in system settings, then try recording again.",
  ],
  [
    "录音未能开始，请检查麦克风后重试。",
    "Recording could not start. Check your microphone and try again.",
  ],
  ["录音未能保存，请重新录制。", "Recording could not be saved. Please record again."],
  ["录音没有生成可用文件，请重新录制。", "No usable recording was created. Please record again."],
  ["此设备没有可用的文件打开方式。", "No app is available to open files on this device."],
  ["本机临时文件目录不可用。", "Temporary file storage is unavailable on this device."],
  ["文件下载失败，请重新获取。", "Download failed. Please try downloading again."],
  ["文件下载未完成，请重新获取。", "The download is incomplete. Please download again."],
  [
    "当前服务器暂不支持向群组转发媒体消息。",
    "This server does not support forwarding media to groups yet.",
  ],
  ["已取消选择。", "Selection cancelled."],
  ["请选择1至50个对话。", "Choose 1 to 50 chats."],
  ["操作已取消。", "The request was cancelled."],
  [
    "请安装包含后台在线功能的新版本。（MOBILE-BG-05）",
    "Install a version that includes background online. (MOBILE-BG-05)",
  ],
  [
    "请等待连接恢复后，在应用内开启后台在线。（MOBILE-BG-06）",
    "Wait for the connection to recover, then turn on background online in the app. (MOBILE-BG-06)",
  ],
  [
    "后台在线未能开启，请检查系统通知权限和后台在线通知类别后重试。（MOBILE-BG-07）",
    "Background online could not be turned on. Check the system notification permission and the background online category, then try again. (MOBILE-BG-07)",
  ],
  [
    "请先同意当前账号的通知转发。",
    "Agree to notification forwarding for the current account first.",
  ],
  ["保存登录的账号已变化。", "The account of the saved sign-in has changed."],
]);
