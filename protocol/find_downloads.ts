import type { DownloadItem } from './downloads.ts'
import { findByWords } from './find_by_words.ts'

/** By words of the name or the address. The core looks for old downloads with it, the window in its list. */
export function findDownloads<Download extends Pick<DownloadItem, 'fileName' | 'url'>>(
  downloads: readonly Download[],
  words: string,
): readonly Download[] {
  return findByWords(downloads, words, ({ fileName, url }) => [fileName, url])
}
