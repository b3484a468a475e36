import { reportUiError } from '../../telemetry/app_logger.ts'

/** Whatever goes wrong in the action is logged with what was under way, and the menu goes on. */
export async function runMenuAction(action: () => unknown, description: string): Promise<void> {
  try {
    await action()
  } catch (error) {
    reportUiError(error, `while handling ${description}`)
  }
}
