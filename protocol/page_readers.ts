/** What an assistant can ask of a page that it adapts. Each answer is for a model to read. */
export interface PageReaders {
  elements(asked: {
    readonly selector: string
    readonly words?: string | undefined
    readonly limit: number
  }): unknown
  styles(asked: { readonly selector: string; readonly properties: readonly string[] }): unknown
  layout(asked: Readonly<Record<string, never>>): unknown
}
