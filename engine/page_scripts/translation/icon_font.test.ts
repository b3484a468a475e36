import assert from 'node:assert/strict'
import { test } from 'node:test'
import { isIconFont } from './icon_font.ts'

const textFonts = {
  'Bootstrap 4, AdminLTE':
    '-apple-system, BlinkMacSystemFont, "Segoe UI", Roboto, "Helvetica Neue", Arial, sans-serif, "Apple Color Emoji", "Segoe UI Emoji", "Segoe UI Symbol"',
  'Bootstrap 5':
    'system-ui, -apple-system, "Segoe UI", Roboto, "Helvetica Neue", "Noto Sans", "Liberation Sans", Arial, sans-serif, "Apple Color Emoji", "Segoe UI Emoji", "Segoe UI Symbol", "Noto Color Emoji"',
  GitHub:
    '-apple-system, BlinkMacSystemFont, "Segoe UI", "Noto Sans", Helvetica, Arial, sans-serif, "Apple Color Emoji", "Segoe UI Emoji"',
  Tailwind:
    'ui-sans-serif, system-ui, sans-serif, "Apple Color Emoji", "Segoe UI Emoji", "Segoe UI Symbol", "Noto Color Emoji"',
  'Ant Design':
    '-apple-system, "system-ui", "Segoe UI", Roboto, "Helvetica Neue", Arial, "Noto Sans", sans-serif, "Apple Color Emoji", "Segoe UI Emoji", "Segoe UI Symbol", "Noto Color Emoji"',
  'Element Plus': '"Helvetica Neue", Helvetica, "PingFang SC", "Microsoft YaHei", Arial, sans-serif',
  'icons behind the text': 'Roboto, "Material Icons", sans-serif',
  emoji: '"Noto Color Emoji"',
  'letters in a font with symbols': '"Segoe UI Symbol", sans-serif',
  newspaper: '"Lexicon No1", Georgia, serif',
}
const iconFonts = {
  'Material Icons': '"Material Icons"',
  'Material Symbols': '"Material Symbols Outlined"',
  'Next.js': '__Material_Symbols_Rounded_1a2b3c, __Material_Symbols_Rounded_Fallback_1a2b3c',
  'Google’s own': '"Google Material Icons", "Material Icons"',
  'Font Awesome 4': 'FontAwesome',
  'Font Awesome 6': '"Font Awesome 6 Free"',
  'Element UI': 'element-icons',
  Alibaba: 'iconfont',
  'Bootstrap 3': '"Glyphicons Halflings"',
  'Bootstrap Icons': 'bootstrap-icons',
  IcoMoon: 'icomoon',
}

test('only the first font of a list makes pictures of words', () => {
  const found = (fonts: Record<string, string>) =>
    Object.entries(fonts).filter(([, list]) => isIconFont(list))
  assert.deepEqual(found(textFonts), [])
  assert.deepEqual(found(iconFonts), Object.entries(iconFonts))
})
