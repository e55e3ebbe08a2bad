import { syncedReducer } from '@/common/editing'
import { withSlashes } from '@/common/media'
import type { EditorState, MediaItem } from '@/common/project'
import { endingAll } from '@/common/store'
import type { EditorContextValue } from '@/ui/editor/state'
import { checkFiles } from './files'

const AUTO_PROXY_DEFAULTS = {
  enabled: true,
  thresholdWidth: 1920,
  thresholdHeight: 1080,
  profile: '720p',
}

const SCALES: Record<string, number> = { '1/2': 0.5, '1/4': 0.25, '1/8': 0.125 }

/** The host's profile nearest at or above the wished share of the height; what is seen by it alone stays clear. */
function ingestProfile({ height = 1080, needsProxy }: MediaItem, resolution = '1/4') {
  const wanted = height * (SCALES[resolution] ?? 0.25)
  return wanted > 720 ? '1080p' : wanted > 480 || needsProxy ? '720p' : '480p'
}

type Wishes = Pick<EditorState, 'proxyPreferences' | 'ingestSettings'>

/** The profile of the light copy that a video should get now; null when it needs none or has one. */
export function wantedProxy(
  item: MediaItem,
  { proxyPreferences: preferences = AUTO_PROXY_DEFAULTS, ingestSettings }: Partial<Wishes>,
): string | null {
  if (item.type !== 'video' || item.proxyStatus === 'ready' || item.proxyStatus === 'generating') return null
  if (ingestSettings?.proxyEnabled) return ingestProfile(item, ingestSettings.proxyResolution)
  const isLarge =
    (item.width ?? 0) > preferences.thresholdWidth || (item.height ?? 0) > preferences.thresholdHeight
  // What pages can't play is black without its copy, whoever took that away.
  const isNeeded = !item.proxyPath && (item.needsProxy || (preferences.enabled && isLarge))
  return isNeeded ? preferences.profile : null
}

/** Asks the host for light copies while a project is open, and follows what it makes. */
export function followProxies(editor: EditorContextValue): () => void {
  const { absorb, dispatch, getState, subscribe, view } = editor
  const api = globalThis.desktopApi
  if (!api) return () => {}
  const requested = new Set<string>()

  const tell = (mediaId: string, status: 'generating' | 'ready' | 'failed', progress: number) =>
    dispatch({ type: 'SET_MEDIA_INGEST_STATUS', payload: { mediaId, status, progress } })
  /** Also for a medium whose import is undone: it may be done anew. */
  const enter = (assetId: string, proxyPath: string | null) => {
    const proxyStatus = proxyPath ? ('ready' as const) : ('failed' as const)
    const payload = { assetId, proxyPath, proxyStatus }
    absorb((state) => syncedReducer(state, { type: 'SET_ASSET_PROXY', payload }))
    tell(assetId, proxyStatus, proxyPath ? 100 : 0)
  }
  const fail = (assetId: string, error: string) => {
    console.warn(`[useAutoProxy] Failed for ${assetId}:`, error)
    enter(assetId, null)
    // Its file may just have gone; once that is back, a copy is made.
    void checkFiles(
      editor,
      getState().media.filter(({ id }) => id === assetId),
    )
  }
  const request = async (item: MediaItem, folder: string, profile: string) => {
    const assetId = item.id
    dispatch({ type: 'SET_ASSET_PROXY', payload: { assetId, proxyPath: null, proxyStatus: 'generating' } })
    tell(assetId, 'generating', 0)
    const source = item.path || (item as { localPath?: string }).localPath || item.url || ''
    const answer = await api.proxyAPI
      .generate(folder, assetId, source, profile as '720p')
      .catch((error: Error) => ({ success: false as const, error: error.message }))
    if (!answer.success) fail(assetId, answer.error)
  }

  let seen: unknown[] = []
  const look = () => {
    const state = getState()
    const folder = view.get().currentProjectPath
    const now = [state.media, state.proxyPreferences, state.ingestSettings, folder]
    if (!folder || now.every((value, i) => value === seen[i])) return
    seen = now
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
