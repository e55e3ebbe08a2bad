import { connectToHost } from './connection'

const host = connectToHost()
Object.defineProperty(globalThis, 'desktopApi', {
  value: Object.freeze({ isDesktop: true, system: { getInfo: () => host.request('system:getInfo', []) } }),
})
