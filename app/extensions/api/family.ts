import type { ExtensionCaller } from '../../../protocol/extension_runtime.ts'

/**
 * The operations of one namespace of `chrome` that the window answers. What is thrown reaches the extension as its
 * text. `caller` says who asks and what it may do: nothing in the values does.
 */
export type WindowFamily = Readonly<
  // biome-ignore lint/suspicious/noExplicitAny: each operation reads its own values.
  Record<string, (caller: ExtensionCaller, ...values: any[]) => unknown>
>
