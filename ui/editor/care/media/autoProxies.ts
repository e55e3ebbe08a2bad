import { defer, untilAborted, withStop } from '@/common/async'
import { syncedReducer } from '@/common/editing'
import { withSlashes } from '@/common/media'
import type { EditorState, MediaItem } from '@/common/project'
import { orThrow } from '@/common/results'
import { endingAll } from '@/common/store'
import type { DesktopApi, ProxyProfile } from '@/host/bridge'
import { pathOf } from '@/ui/editor/media'
import type { EditorContextValue } from '@/ui/editor/state'
import { checkFiles } from './files'

const SCALES: Record<string, number> = { '1/2': 0.5, '1/4': 0.25, '1/8': 0.125 }

type Wishes = Pick<EditorState, 'proxyPreferences' | 'ingestSettings'>

/** The host's profile nearest at or above the wished share of the height; what is seen by it alone stays clear. */
function proxyProfile({ height = 1080, needsProxy }: MediaItem, wishes: Wishes): ProxyProfile {
  const { proxyEnabled, proxyResolution = '1/4' } = wishes.ingestSettings ?? {}
  if (!proxyEnabled) return wishes.proxyPreferences.profile as ProxyProfile
  const wanted = height * (SCALES[proxyResolution] ?? 0.25)
  return wanted > 720 ? '1080p' : wanted > 480 || needsProxy ? '720p' : '480p'
}

/** The profile of the light copy that a video should get now; null when it needs none or has one. */
export function wantedProxy(item: MediaItem, wishes: Wishes): ProxyProfile | null {
  if (item.type !== 'video' || item.status === 'replaced') return null
  if (item.proxyStatus === 'ready' || item.proxyStatus === 'generating') return null
  const { enabled, thresholdWidth, thresholdHeight } = wishes.proxyPreferences
  const isLarge = (item.width ?? 0) > thresholdWidth || (item.height ?? 0) > thresholdHeight
  // What pages can't play is black without its copy, whoever took that away.
  const isNeeded = !item.proxyPath && (item.needsProxy || (enabled && isLarge))
  return wishes.ingestSettings?.proxyEnabled || isNeeded ? proxyProfile(item, wishes) : null
}

/** Has a light copy made; ends when it is there, or nobody wants to wait any longer. */
export async function makeProxy(
  { proxyAPI }: DesktopApi,
  folder: string,
  item: MediaItem,
  { wishes, signal }: { wishes: Wishes; signal: AbortSignal },
): Promise<void> {
  const { promise, resolve } = defer<string | undefined>()
  const unfollow = endingAll(
    proxyAPI.onCompleted(({ assetUuid }) => assetUuid === item.id && resolve(undefined)),
    proxyAPI.onFailed(({ assetUuid, error }) => assetUuid === item.id && resolve(error)),
  )
  try {
    const profile = proxyProfile(item, wishes)
    const { jobId } = orThrow(await proxyAPI.generate(folder, item.id, pathOf(item), profile))
    const cancel = () => jobId && proxyAPI.cancel(jobId)
    const failure = await withStop(signal, cancel, () => untilAborted(promise, signal))
    if (failure) throw new Error(failure)
  } finally {
    unfollow()
  }
}

/** Asks the host for light copies while a project is open, and follows what it makes. */
export function followProxies(editor: EditorContextValue): () => void {
  const { absorb, dispatch, getState, subscribe, view } = editor
  const api = globalThis.desktopApi
  if (!api) return () => {}
  const requested = new Set<string>()
  const jobs = new Map<string, string>()

  const tell = (mediaId: string, status: 'generating' | 'ready' | 'failed', progress: number) =>
    dispatch({ type: 'SET_MEDIA_INGEST_STATUS', payload: { mediaId, status, progress } })
  /** Also for a medium whose import is undone: it may be done anew. */
  const enter = (assetId: string, proxyPath: string | null) => {
    const proxyStatus = proxyPath ? ('ready' as const) : ('failed' as const)
    const payload = { assetId, proxyPath, proxyStatus }
    jobs.delete(assetId)
    absorb((state) => syncedReducer(state, { type: 'SET_ASSET_PROXY', payload }))
    tell(assetId, proxyStatus, proxyPath ? 100 : 0)
  }
  const fail = (assetId: string, error: string) => {
    console.warn(`[useAutoProxy] Failed for ${assetId}:`, error)
    enter(assetId, null)
    // Its file may just have gone; once that is back, a copy is made.
    const items = getState().media.filter(({ id }) => id === assetId)
    void checkFiles(editor, items)
  }
  const request = async (item: MediaItem, folder: string, profile: ProxyProfile) => {
    const assetId = item.id
    dispatch({ type: 'SET_ASSET_PROXY', payload: { assetId, proxyPath: null, proxyStatus: 'generating' } })
    tell(assetId, 'generating', 0)
    await api.proxyAPI
      .generate(folder, assetId, pathOf(item), profile)
      .then((answer) => jobs.set(assetId, orThrow(answer).jobId))
      .catch((error: Error) => fail(assetId, error.message))
  }
  const giveUp = (assetId: string, jobId: string) => {
    requested.delete(assetId)
    enter(assetId, null)
    void api.proxyAPI.cancel(jobId)
    dispatch({ type: 'SET_ASSET_PROXY', payload: { assetId, proxyPath: null, proxyStatus: null } })
  }

  let seen: unknown[] = []
  const look = () => {
    const state = getState()
    const folder = view.get().currentProjectPath
    const now = [state.media, state.proxyPreferences, state.ingestSettings, folder]
    if (!folder || now.every((value, i) => value === seen[i])) return
    seen = now
    for (const [mediaId, job] of jobs) {
      const item = state.media.find(({ id }) => id === mediaId)
      // Somebody has switched them off, or removed the medium: others wait behind it.
      if (!item || !wantedProxy({ ...item, proxyStatus: null }, state)) giveUp(mediaId, job)
    }
    for (const item of state.media) {
      // A pending one is new, or its copy is gone; what failed is not tried over and over.
      const isOpen = item.proxyStatus === 'pending' || !requested.has(item.id)
      const profile = isOpen && wantedProxy(item, state)
      if (!profile) continue
      requested.add(item.id)
      void request(item, folder, profile)
    }
  }

  const end = endingAll(
    subscribe(look),
    api.proxyAPI.onProgress(({ assetUuid, progress }) => tell(assetUuid, 'generating', progress)),
    api.proxyAPI.onCompleted(({ assetUuid, absProxyPath }) => {
      if (!assetUuid || !absProxyPath) return
      const path = withSlashes(absProxyPath)
      console.log('[MediaInputPanel] proxy ready for', assetUuid, '→', path)
      // That of a file which the medium had before lay there, too.
      globalThis.zerquillWindow?.noteChange(path)
      enter(assetUuid, path)
    }),
    api.proxyAPI.onFailed(({ assetUuid, error }) => {
      if (!assetUuid) return
      console.warn('[MediaInputPanel] proxy failed for', assetUuid, error)
      fail(assetUuid, error)
    }),
    api.audioAPI.onConformProgress((payload) => dispatch({ type: 'AUDIO_CONFORM_PROGRESS', payload })),
  )
  look()
  return end
}
