import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { registerFamilies } from '@/host/app'
import { SOCKET_PATH, SYNC_PATH } from '@/host/bridge/wire'
import { registerCoverHandlers } from '@/host/covers'
import { registerDownloadHandlers } from '@/host/downloads'
import { acceptPage, answerNow, handle } from '@/host/handlers'
import { ffmpegHandler } from '@/host/media'
import { registerMediaHandlers } from '@/host/media-handlers'
import { validatePath } from '@/host/paths'
import { projectManager, registerProjectHandlers } from '@/host/projects'
import { registerLocalMedia } from '@/host/protocol'
import { startShell } from '@/platform/shell'

const built = resolve(import.meta.dirname, '..')
const userData = process.env.ZRQ_USER_DATA ?? join(homedir(), '.config', 'zerquill')

handle('app:getInfo', () => ({
  platform: process.platform,
  arch: process.arch,
  version: '0.1.0',
  shellVersion: '',
  engineVersion: '',
  runtimeVersion: process.versions.node,
  cachePath: join(userData, 'cache', 'frames'),
  userDataPath: userData,
}))
handle('remote:config', () => null)
await ffmpegHandler.initialize()
registerProjectHandlers()
registerCoverHandlers()
registerDownloadHandlers()
registerMediaHandlers()
void projectManager.sweepPendingDeletes()
void projectManager.purgeExpiredTrash()

await registerFamilies()

const shell = await startShell({
  profileDir: join(userData, 'browser'),
  pagesDir: join(built, 'pages'),
  windowScript: readFileSync(join(built, 'window', 'window.js'), 'utf8'),
  headless:
    process.env.ZRQ_HEADLESS === '1' ||
    (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY),
  debugPort: process.env.ZRQ_TEST === '1',
  openExternal: (address) => console.log('[Main] would open', address),
  places: () => [{ name: 'Persönlicher Ordner', path: homedir(), icon: 'home' }],
})
shell.onSocket(SOCKET_PATH, acceptPage)
shell.route(SYNC_PATH, answerNow)
registerLocalMedia(shell, { validate: validatePath })
const mainWindow = await shell.openWindow({
  path: process.env.ZRQ_START_PAGE ?? '/',
  pageScript: readFileSync(join(built, 'bridge', 'bridge.js'), 'utf8'),
  width: 1920,
  height: 1080,
})
handle('dialog:openFile', (_, options) => shell.openFileDialog(mainWindow, options ?? {}))
handle('dialog:saveFile', (_, options) => shell.saveFileDialog(mainWindow, options ?? {}))
process.on('message', (message: { kind: string; paths: string[] }) => {
  if (message.kind === 'chooseFiles') shell.answerNextDialog(message.paths)
})

const stop = async () => {
  await shell.stop()
  process.exit(0)
}
shell.onStopped(() => process.exit(0))
process.on('SIGTERM', stop)
process.on('SIGINT', stop)
process.send?.({ kind: 'ready' })
