// A browser that lacks these would show an empty page: Safari before 15.4, Chrome before 98, Firefox before 104.
if (!Object.hasOwn || !Array.prototype.findLast || !window.structuredClone) {
  document.body.style.cssText =
    "padding:32px;font:18px/1.5 sans-serif;color:#111;background:#f7f3ee";
  document.body.textContent =
    "This browser is too old for Pelio Chat. Please update it, or the system of your phone. " +
    "此浏览器版本过旧，无法使用栎聊。请更新浏览器或手机系统。";
}
