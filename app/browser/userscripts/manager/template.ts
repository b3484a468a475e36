import { currentTranslations } from '../../../l10n/l10n.ts'

/** What a new script begins with. */
export function userScriptTemplate(): string {
  const line = (key: string, value: string) => `// @${key}`.padEnd(17) + value
  return `${[
    '// ==UserScript==',
    line('name', currentTranslations().browser.userScripts.newScript),
    line('namespace', 'net.vexlan.browser'),
    line('version', '1'),
    '// @description  ',
    line('match', 'https://example.com/*'),
    line('run-at', 'document-end'),
    line('grant', 'none'),
    '// ==/UserScript==',
    '',
    '(() => {',
    "  'use strict';",
    '  ',
    '})();',
  ].join('\n')}\n`
}
