/*
 * Makes the members that need more than one message or none at all: facts about the page's
 * surroundings, the watching of a file, and the wait for an OAuth code. Watching and waiting both
 * subscribe through the given host and give the subscription back, on `close()` or once the wait
 * is over.
 */
import { attempt } from '@/common/basics'
import type { HostConnection } from './connection'
import type { DesktopApi, OAuthCallback } from './index'
import { BUILD_ID, inner } from './members'

const OAUTH_WAIT = 120_000

function currentPlatform(): DesktopApi['platform'] {
  if (navigator.platform.startsWith('Win')) return 'win32'
  return navigator.platform.startsWith('Mac') ? 'darwin' : 'linux'
}

type LocalMembers = Pick<
  DesktopApi,
  'getPathForFile' | 'watchFile' | 'waitForOAuthCode' | '__buildId' | 'platform' | 'isDesktop'
>

/** The members that are answered in the page. */
export const localMembers = (host: HostConnection): LocalMembers => ({
  __buildId: BUILD_ID,
  platform: currentPlatform(),
  isDesktop: true,

  getPathForFile(file) {
    return attempt(() => globalThis.zerquillWindow?.pathOf(file) ?? '', '')
  },

  watchFile(filePath, callback) {
    // The subscription stands before the watch is requested, so that an early change is not
    // missed.
    const unsubscribe = host.subscribe(`${inner.file.changed.message}:${filePath}`, (payload) => {
      globalThis.zerquillWindow?.noteChange(filePath)
      callback((payload as { eventType: 'change' | 'rename' }).eventType)
    })
    const ask = (message: string) => void host.request(message, [filePath]).catch(() => {})
    ask(inner.file.watch.message)
    return {
      close() {
        unsubscribe()
        ask(inner.file.unwatch.message)
      },
    }
  },

  waitForOAuthCode(options) {
    const { state, timeoutMs = OAUTH_WAIT } = options ?? {}
    // Without it anybody who calls the local port could hand us a code.
    if (!state) return Promise.resolve(null)
    return new Promise((resolve) => {
      // The one way out for timeout and callback alike: it clears both before it resolves. It
      // reads `timer` and `unsubscribe`, which are set further down, so it must not run before
      // both exist.
      const finish = (code: string | null) => {
        clearTimeout(timer)
        unsubscribe()
        resolve(code)
      }
      const timer = setTimeout(() => finish(null), timeoutMs)
      const unsubscribe = host.subscribe(inner.oauth.callback.message, (payload) => {
        const callback = payload as OAuthCallback
        if (callback.state === state) finish(callback.error ? null : callback.code || null)
      })
    })
  },
})
