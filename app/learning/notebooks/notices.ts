import { showBrowserToast } from '../../design/overlays/toasts.ts'

let endLast = () => {}

/** Takes the place of the last one: it would cover what the person does next. */
export function tell(...notice: Parameters<typeof showBrowserToast>): void {
  endLast()
  endLast = showBrowserToast(...notice)
}

/** Something else begins. */
export function endNotice(): void {
  endLast()
}
