export const dialog = {
  ok: '知道了',
  cancel: '取消',
  confirm: '确定',
  delete: '删除',
  loginRequiredTitle: '需要重新登录',
  sessionExpiredLoginPrompt: '登录已过期，是否前往登录页面？',
  later: '稍后',
  goLogin: '去登录',
}
