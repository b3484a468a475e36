import { z } from 'zod'
import { declareTool } from '../runner/agent_tool.ts'

/** What has proved good, for the wishes that most people have. */
const skills = {
  'text-size': `Letters whose size is given in rem follow the root: html { font-size: 118% !important; }. Most pages mix units, so look with pageAuditLayout which sizes the letters have, and set those of the text itself: article, main p, li. Let line-height be a number such as 1.6. Fixed heights cut larger text: set them to auto where that happens. Leave icons and buttons alone.`,
  overlays: `Find what floats with pageAuditLayout. Hide banners, newsletters and app hints with display: none !important. Where they have locked the page, unlock it: html, body { overflow: auto !important; position: static !important; }. Don't hide a question that the page needs answered, such as a sign-in that the person has opened, nor the site's own menu.`,
  'dark-mode': `Begin with :root { color-scheme: dark !important; }. Set background and text of html, body and the large areas: #15171a and #e4e6e9 are easy on the eyes; links #8ab4f8; lines #33373d. Pictures and videos stay as they are. Use the page's own custom properties where it has them: changing a few of these colours everything. Don't invert the whole page. Check with pageCssInspect that no text is dark on dark.`,
  overflow: `pageAuditLayout names what is beyond the edge. Usual reasons: a fixed width (set max-width: 100% !important), a table or code block (display: block; overflow-x: auto), a picture (max-width: 100%; height: auto), a long word (overflow-wrap: anywhere), a grid or flex child (min-width: 0). Don't hide it with overflow: hidden: text would be lost.`,
  code: `The code runs once for each document, as the body of a function, when the page has been read. It has the page's elements but not its variables, and no rights but GM_addStyle(text). Pages that redraw themselves need a MutationObserver: let it do little, and disconnect it when there is nothing more to do. Never send anything anywhere, read what people type, or press buttons that change something for the person.`,
} as const
const names = Object.keys(skills) as (keyof typeof skills)[]

declareTool({
  name: 'readSkill',
  kind: 'readSkill',
  description: 'Gives advice on a kind of change.',
  input: z.object({ name: z.enum(names) }),
  isReading: true,
  run: async ({ name }) => ({ output: skills[name], activities: [{ kind: 'readSkill', target: name }] }),
})
