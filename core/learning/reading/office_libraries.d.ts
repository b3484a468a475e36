/** What we use of them. One brings no types, and the others' would take longer to check than all of ours. */

declare module 'word-extractor' {
  export default class WordExtractor {
    extract(file: Buffer): Promise<{ getBody(options: { filterUnicode: boolean }): string }>
  }
}

declare module 'officeparser' {
  export interface OfficeContentNode {
    readonly type: string
    readonly text?: string
    readonly children?: readonly OfficeContentNode[]
    readonly formatting?:
      | { readonly bold?: boolean; readonly superscript?: boolean; readonly size?: string }
      | undefined
    /** The place of a part of a slide. */
    readonly bounds?: { readonly y: number }
    readonly metadata?: {
      readonly level?: number
      readonly style?: string
      readonly math?: 'block' | 'inline'
      readonly listType?: 'ordered' | 'unordered'
      readonly listId?: string
      readonly indentation?: number
      readonly itemIndex?: number
      /** Of an item that has another one than its number and a dot. */
      readonly marker?: string
      readonly breakType?: string
    }
  }
  export const OfficeParser: {
    parseOffice(
      file: Buffer,
      options: {
        fileType: string
        allowRemoteAssets: boolean
        extractAttachments: boolean
        ignoreComments: boolean
        ignoreHeadersAndFooters: boolean
        ignoreSlideMasters: boolean
        decompressionLimits: { maxUncompressedBytes: number; maxZipEntries: number }
      },
    ): Promise<{ content: readonly OfficeContentNode[] }>
  }
  export const OfficeConverter: {
    convert(
      file: Buffer,
      format: string,
      options: { parseConfig: { fileType: string } },
    ): Promise<{ value: string | Uint8Array }>
  }
}

declare module 'cfb' {
  interface CompoundFile {
    readonly FileIndex: readonly object[]
  }
  export function read(file: Buffer, options: { type: 'buffer' }): CompoundFile
  export function find(file: CompoundFile, name: string): { content: Uint8Array } | null
  export function write(file: CompoundFile, options: { type: 'buffer'; fileType?: 'zip' }): Buffer
  export const utils: {
    cfb_new(): CompoundFile
    cfb_add(file: CompoundFile, name: string, content: Buffer): void
  }
}
