import { messageOf } from '@/common/basics'
import { actionWith } from '@/common/editing'
import type { EditorState, TimelineClip } from '@/common/project'
import { type importStockAsset, mediaItemOfStock, type StockItem } from '@/making/stock'
import { type MeasureLufs, musicLevel } from './level'
import { bedInPoint, piecesFrom } from './pieces'
import { rankedPick } from './rank'
import { askingFor, pickTrack, plainSearch, type SearchDeps } from './search'
import { type IsReplaced, musicTrack } from './track'
import { type MusicBed, type MusicRequest, type RankMusic, windowOf, wordsOf } from './types'

export interface MusicDeps extends SearchDeps {
  importStockAsset: typeof importStockAsset
  /** The length of a sound file in seconds, for tracks that don't tell it. */
  lengthOf?: (address: string) => Promise<number>
  /** Takes back what was imported in vain. */
  removeAsset?: (projectPath: string, id: string) => Promise<unknown>
  measureLufs?: MeasureLufs
  rankMusic?: RankMusic
}

interface BedOptions {
  request: MusicRequest
  projectPath: string | null
  /** The project as it stands before the bed. */
  state: Pick<EditorState, 'tracks'>
  deps: MusicDeps
  now?: () => number
  /** Clips of an earlier wave of the same run; all others stay. */
  isReplaced?: IsReplaced
}

const DEFAULT_CLIP = 'Music 1'

async function choose(request: MusicRequest, deps: MusicDeps): Promise<{ hit: StockItem; startS: number }> {
  const ask = askingFor(request, deps)
  const { hits, failure } = await plainSearch(request, ask)
  const ranked = await rankedPick(hits, request, ask, deps.rankMusic)
  if (ranked) {
    const { pick, score, ranked: count, startS } = ranked
    console.log(
      `[proMusicBed] "${pick.title}" klingt am nächsten an der Musik der Vorlage (${score.toFixed(2)}, ${count} verglichen)`,
    )
    return { hit: pick, startS }
  }
  const hit = pickTrack(hits, windowOf(request).length)
  if (hit) return { hit, startS: 0 }
  const why = failure ? ` (${messageOf(failure)})` : ''
  throw new Error(`no track in the music library for "${wordsOf(request).join(' / ')}"${why}`)
}

/** Finds music for a film, brings it into the project and answers the edits that lay it under the window. */
export async function resolveMusicBed(options: BedOptions): Promise<MusicBed> {
  const { request, projectPath, state, deps, now = Date.now, isReplaced } = options
  if (!request.search?.trim()) throw new Error('the plan names no search word for the music')
  if (!projectPath) throw new Error('no open project to download the music into')
  if (!deps?.searchJamendoTracks || !deps.importStockAsset)
    throw new Error('the music library is not available')

  const { hit, startS: proposed } = await choose(request, deps)
  const source = hit.downloadUrl || hit.preview
  const file = await deps.importStockAsset({ ...hit, downloadUrl: source, type: 'audio' }, projectPath)
  const told = file.duration || hit.duration || 0
  const trackLength = told || (file.url && (await deps.lengthOf?.(file.url).catch(() => 0))) || 0
  const window = windowOf(request)
  const inPoint = bedInPoint(proposed, window.length, trackLength)
  const length = window.length || trackLength - inPoint
  if (!(length > 0)) {
    await deps.removeAsset?.(projectPath, file.id).catch(() => {})
    throw new Error(`"${hit.title}" has no usable length`)
  }

  const stamp = now()
  const mediaId = file.id || `jamendo_${hit.id}_${stamp}`
  const first = trackLength > 0 ? Math.min(length, trackLength - inPoint) : length
  const volume = await musicLevel(
    request,
    file.assetPath,
    { startS: inPoint, endS: inPoint + first },
    deps.measureLufs,
  )
  const [id, title] = [`clip_music_${stamp}`, request.clipName?.trim() || DEFAULT_CLIP]
  const model: TimelineClip = {
    id,
    mediaId,
    title,
    type: 'audio',
    start: window.startS,
    duration: first,
    originalDuration: trackLength || undefined,
    url: file.url,
    path: file.assetPath,
    thumbnail: null,
    props: { opacity: 100, scale: 100, volume },
  }
  const clips = piecesFrom(model, { startS: window.startS, length }, inPoint, (piece) =>
    piece === 1 ? { id, title } : { id: `${id}_${piece}`, title: `${title} · ${piece}` },
  )
  const medium = mediaItemOfStock(file, {
    id: mediaId,
    name: `${hit.title} - ${hit.artist || 'Jamendo'}`,
    type: 'audio',
    duration: trackLength,
    thumbnail: hit.image,
    source: 'jamendo',
  })
  const { trackId, actions } = musicTrack(state, request.track, clips, stamp, isReplaced)
  return {
    actions: [
      actionWith('ADD_MEDIA', medium),
      ...actions,
      ...clips.map((clip) => actionWith('ADD_CLIP_TO_TRACK', { trackId, clip })),
    ],
    track: hit,
    trackId,
    volume,
  }
}
