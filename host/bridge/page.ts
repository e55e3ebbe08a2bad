/*
 * Opens the connection to the host, hangs the banner on it, then publishes the API built on it as
 * `desktopApi`.
 */
import { connectToHost } from './connection'
import { buildDesktopApi } from './desktopApi'
import { BUILD_ID } from './members'
import { showRemoteState } from './remoteBanner'

console.log(`[Bridge] loading, buildId ${BUILD_ID}`)
const host = connectToHost()
showRemoteState(host)
Object.defineProperty(globalThis, 'desktopApi', { value: buildDesktopApi(host), enumerable: true })
console.log('[Bridge] loaded')
