import { proxySignIn } from '../../../../protocol/host_channels.ts'
import type { HttpAuthResponse } from '../../../../protocol/page_views.ts'
import { showGlassModal } from '../../../design/overlays/overlay_stack.ts'
import { callHost, serveHost } from '../../../platform/host_channels.ts'
import { SignInPrompt } from './sign_in_prompt.tsx'
import { isAddressTyped, untilNobodyTypes } from './until_nobody_types.ts'

/** On a slow line it takes a while until the proxy refuses what somebody has begun. */
const begunWithinMs = 5000
let lastPressAtMs = 0
addEventListener(
  'keydown',
  ({ key }) => {
    if (key === 'Enter') lastPressAtMs = performance.now()
  },
  true,
)
addEventListener('pointerdown', () => (lastPressAtMs = performance.now()), true)

const refusedAtMs = new Map<string, number>()

/** Whoever has refused is not asked again for what they have not begun. Pages still ask. */
function isUnwanted(proxy: string): boolean {
  const refused = refusedAtMs.get(proxy)
  if (refused === undefined) return false
  const isBegun = lastPressAtMs > refused && performance.now() - lastPressAtMs < begunWithinMs
  return !isBegun || isAddressTyped()
}

/** No page has asked, so none has to be in front. */
serveHost(proxySignIn.onNeeded, async ({ proxy, isWrong }) => {
  if (isUnwanted(proxy)) return callHost(proxySignIn.answer, { proxy })
  await untilNobodyTypes()
  // A page may have asked meanwhile.
  if (!(await callHost(proxySignIn.isNeeded, proxy))) return
  const { hostname = proxy, port } = URL.parse(`http://${proxy}`) ?? {}
  const request = {
    protectionSpace: {
      host: hostname,
      port: Number(port || 80),
      protocol: 'http',
      proxyType: 'NSURLProtectionSpaceHTTPProxy',
    },
    previousFailureCount: isWrong ? 1 : 0,
  } as const
  const login = await showGlassModal<HttpAuthResponse>(
    ({ close }) => <SignInPrompt request={request} onAnswer={close} />,
    { dismissible: false },
  )
  if (!login) refusedAtMs.set(proxy, performance.now())
  await callHost(proxySignIn.answer, { proxy, login })
})
