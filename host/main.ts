import { readFileSync } from 'node:fs'
import { homedir } from 'node:os'
import { join, resolve } from 'node:path'
import { SOCKET_PATH, SYNC_PATH } from '@/host/bridge/wire'
import { acceptPage, answerNow, handle } from '@/host/handlers'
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

const shell = await startShell({
  profileDir: join(userData, 'browser'),
  pagesDir: join(built, 'pages'),
  pageScript: readFileSync(join(built, 'bridge', 'bridge.js'), 'utf8'),
  headless:
    process.env.ZRQ_HEADLESS === '1' ||
    (process.platform === 'linux' && !process.env.DISPLAY && !process.env.WAYLAND_DISPLAY),
  debugPort: process.env.ZRQ_TEST === '1',
})
shell.onSocket(SOCKET_PATH, acceptPage)
shell.route(SYNC_PATH, answerNow)
await shell.openWindow({ path: process.env.ZRQ_START_PAGE ?? '/', width: 1920, height: 1080 })

const stop = async () => {
  await shell.stop()
  process.exit(0)
}
shell.onStopped(() => process.exit(0))
process.on('SIGTERM', stop)
process.on('SIGINT', stop)
process.send?.({ kind: 'ready' })
