import { fnv1aHash32 } from '@/common/hash'
import * as conversions from './contract/conversions'
import * as engines from './contract/engines'
import * as files from './contract/files'
import * as gateway from './contract/gateway'
import * as library from './contract/library'
import * as media from './contract/media'
import * as outside from './contract/outside'
import * as projects from './contract/projects'
import type { OAuthCallback, RemoteState, WatchHandle } from './contract/records'
import * as services from './contract/services'
import { family, keyedNotice, local, type MemberTable, notice, request, send } from './kinds'

/** Every member of `desktopApi`: the host's registration and the page's object are made from it. */
export const members = {
  getPathForFile: local<(file: File) => string>(),
  remote: services.remote,
  collaboration: services.collaboration,
  gpuLease: engines.gpuLease,
  project: projects.project,
  projectAPI: projects.projectAPI,
  assetAPI: projects.assetAPI,
  sfx: projects.sfx,
  timelineAPI: projects.timelineAPI,
  cacheAPI: media.cacheAPI,
  proxyAPI: media.proxyAPI,
  exportAPI: media.exportAPI,
  ffmpegEncodeAPI: conversions.ffmpegEncodeAPI,
  comfy: engines.comfy,
  duzAPI: engines.duzAPI,
  zqapi: engines.zqapi,
  audioAPI: media.audioAPI,
  displayAPI: files.displayAPI,
  motion: media.motion,
  multicam: media.multicam,
  reverseClip: media.reverseClip,
  fs: files.fs,
  ffmpeg: media.ffmpeg,
  shell: files.shell,
  social: outside.social,
  watchFile: local<(filePath: string, callback: (eventType: 'change' | 'rename') => void) => WatchHandle>(),
  download: files.download,
  dialog: files.dialog,
  cache: files.cache,
  system: files.system,
  menu: files.menu,
  apiProxy: services.apiProxy,
  gateway: gateway.gateway,
  library: library.library,
  webSearch: outside.webSearch,
  link: outside.link,
  usage: services.usage,
  gpuFit: engines.gpuFit,
  zqEditor: services.zqEditor,
  vdm2: engines.vdm2,
  voiceStudio: engines.voiceStudio,
  narration: engines.narration,
  voices: engines.voices,
  lipsync: engines.lipsync,
  blockout: engines.blockout,
  vision: services.vision,
  qwen: services.qwen,
  servers: services.servers,
  __buildId: local<string>(),
  waitForOAuthCode: local<(options: { state: string; timeoutMs?: number }) => Promise<string | null>>(),
  diagAPI: family('diag:', { heartbeat: send<(action?: unknown) => void>() }),
  platform: local<'win32' | 'darwin' | 'linux'>(),
  isDesktop: local<true>(),
  update: files.update,
} satisfies MemberTable

/** Another one for other members or messages, so that a stale bridge can be told. */
export const BUILD_ID = `bridge-${fnv1aHash32(JSON.stringify(members)).toString(36)}`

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
