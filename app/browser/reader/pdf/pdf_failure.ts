import { pair } from '../../../l10n/l10n.ts'

/** Why a document can't be read. */
export type PdfFailure =
  | 'stopped'
  | 'brokenOff'
  | 'noAnswer'
  | 'noPdf'
  | 'damaged'
  | 'missing'
  | 'onlyFromForm'
  | 'onlyFromPage'
  | 'invalidAddress'

export function pdfFailureText(failure: PdfFailure): string {
  const texts: Readonly<Record<PdfFailure, string>> = {
    stopped: pair('已停止加载 PDF。', 'Loading the PDF was stopped.'),
    brokenOff: pair(
      'PDF 没有下载完整，连接中断了。',
      'The connection was lost before the whole PDF had arrived.',
    ),
    noAnswer: pair('服务器没有返回这个 PDF。', 'The server did not send the PDF.'),
    noPdf: pair('下载的文件不是 PDF。', 'The file that arrived is not a PDF.'),
    damaged: pair('这个 PDF 已损坏或不完整。', 'This PDF is damaged or incomplete.'),
    missing: pair('找不到这个 PDF 文件。', 'The PDF file is no longer there.'),
    onlyFromForm: pair(
      '这个 PDF 是提交表单后得到的，无法重新加载。请回到原网页再次提交。',
      'This PDF was the answer to a form and can’t be loaded again. Return to the page with the form and send it once more.',
    ),
    onlyFromPage: pair(
      '这个 PDF 是由网页生成的，无法重新加载。请打开原网页再次生成。',
      'This PDF was made by a web page and can’t be loaded again. Open that page and have it made once more.',
    ),
    invalidAddress: pair('无效的 PDF 地址。', 'Invalid PDF viewer URL.'),
  }
  return texts[failure]
}

/** Whether asking once more may help. */
export function canRetry(failure: PdfFailure): boolean {
  return !['onlyFromForm', 'onlyFromPage', 'invalidAddress'].includes(failure)
}
