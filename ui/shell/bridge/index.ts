import { attempt, pick } from '@/common/basics'
import type { DesktopApi } from '@/host/bridge'
import { browserSide } from './browserSide'

/** Read once: a page does not change its shell. */
const api: DesktopApi | undefined = globalThis.desktopApi?.isDesktop ? globalThis.desktopApi : undefined

/** The few host operations that the pages can do without, in a plain browser in a reduced way. */
export const platformBridge = api
  ? {
      ...pick(api, ['project', 'fs', 'dialog', 'cache', 'system', 'menu']),
      env: { isDesktop: true, platform: api.platform as string },
    }
  : browserSide

/** The path of a dropped or picked file; empty for one that exists only in memory. */
export function pathForFile(file?: File | null): string {
  if (!file) return ''
  return attempt(() => globalThis.desktopApi?.getPathForFile(file) ?? '', '')
}

export { downloadText } from './browserSide'
