import { addWindowTool } from './window_tools.ts'

// Loaded when an assistant wants them first.
addWindowTool('searchWeb', async (input, signal) =>
  (await import('./search_web.ts')).searchWeb(input, signal),
)
addWindowTool('readWebPage', async (input, signal) =>
  (await import('./read_web_page.ts')).readWebPage(input, signal),
)
