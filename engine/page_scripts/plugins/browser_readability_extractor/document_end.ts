import { installedHost } from '../../plugin_host/installed_host.ts'

installedHost()?.register({ id: 'browser_readability_extractor', commandsComeLater: true })
