import { fnv1aHash32 } from '@/common/hash'
import * as conversions from './contract/conversions'
import * as engines from './contract/engines'
import * as files from './contract/files'
import * as gateway from './contract/gateway'
import * as library from './contract/library'
import * as media from './contract/media'
import { link, social, webSearch } from './contract/outside'
import * as projects from './contract/projects'
import type { OAuthCallback, RemoteState, WatchHandle } from './contract/records'
import * as services from './contract/services'
import { family, keyedNotice, local, type MemberTable, notice, request, send } from './kinds'

/** Every member of `desktopApi`: the host's registration and the page's object are made from it. */
export const members = {
  ...conversions,
  ...engines,
  ...files,
  ...gateway,
  ...library,
  ...media,
  ...projects,
  ...services,
  link,
  social,
  webSearch,
  getPathForFile: local<(file: File) => string>(),
  watchFile: local<(filePath: string, callback: (eventType: 'change' | 'rename') => void) => WatchHandle>(),
  __buildId: local<string>(),
  waitForOAuthCode: local<(options: { state: string; timeoutMs?: number }) => Promise<string | null>>(),
  diagAPI: family('diag:', { heartbeat: send<(action?: unknown) => void>() }),
  platform: local<'win32' | 'darwin' | 'linux'>(),
  isDesktop: local<true>(),
} satisfies MemberTable

/** Another one for other members or messages, so that a stale bridge can be told. */
export const BUILD_ID = `bridge-${fnv1aHash32(JSON.stringify(Object.entries(members).sort())).toString(36)}`

/** Messages behind the members that are answered in the page. */
export const inner = {
  file: family('file:', {
    watch: request<[filePath: string], { success: boolean; error?: string }>(),
    unwatch: request<[filePath: string], { success: true }>(),
    changed: keyedNotice<{ eventType: 'change' | 'rename' }>(),
  }),
  job: family('job:', { cancel: request<[key: string], void>(), progress: keyedNotice<unknown>() }),
  oauth: family('oauth:', { callback: notice<OAuthCallback>() }),
  remote: family('remote:', { state: notice<RemoteState>() }),
} satisfies MemberTable
