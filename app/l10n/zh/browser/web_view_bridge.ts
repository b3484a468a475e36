import type { Argument } from '../../forms.ts'

export const webViewBridge = {
  scriptsRegisteredNotConfirmed: ({ bridgeStatus }: { bridgeStatus: Argument }) =>
    `网页功能尚未启动，请等待加载完成或刷新页面（${bridgeStatus}）。`,
  currentPageNotConfirmed: ({ bridgeStatus }: { bridgeStatus: Argument }) =>
    `网页功能尚未就绪，请等待加载完成后重试；仍不可用时请刷新页面（${bridgeStatus}）。`,
  registerScriptsFailed: '无法启用网页交互功能，请刷新页面。',
  confirmScriptsFailed: '网页交互功能未能启动，请刷新页面。',
  reloadAfterPluginConfigFailed: '保存设置后无法刷新网页，请手动刷新。',
  hostCommandApiUnavailable: '暂时无法操作此网页，请刷新后重试。',
  emptyCommandResult: '网页没有返回操作结果，请重试。',
  invalidCommandResult: ({ payload }: { payload: Argument }) => `无法读取网页操作结果：${payload}`,
  unknownPluginCommandError: '网页操作失败，请重试。',
  emptyProbeResult: '网页没有响应，请刷新后重试。',
  unexpectedProbePayload: ({ payload }: { payload: Argument }) => `无法读取网页响应：${payload}`,
  verifyBridgeStateFailed: '网页交互暂不可用，请刷新后重试。',
}
