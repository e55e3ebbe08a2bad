/*
 * Turns the finished material of a run into a list of editor actions, together with warnings and a
 * summary; it applies nothing itself. The clips are first built in the film's own time, where
 * volumes, overlaps and trimming are worked out, and only then moved behind what the project
 * already shows. Lines that a clip already carries in its sound are sorted out early, because that
 * decides both which voice clips exist and how loud the pictures are. The list of actions is
 * shared and grows as media are registered and tracks are laid, so the order of the steps matters.
 */
import { byId, mostOf } from '@/common/basics'
import { actionWith, changedAlone, type EditorAction, listing } from '@/common/editing'
import { DEFAULT_VIDEO_ENGINE_ID, engineFps, type VideoEngine, videoEngineById } from '@/common/generation'
import { aspectRatioById } from '@/common/geometry'
import { heardAsMade } from '@/common/plan'
import {
  clipEnd,
  clipsOfFilm,
  type EditorState,
  holdsSounds,
  type MediaItem,
  type RunPart,
  type TimelineClip,
} from '@/common/project'
import { scaledText } from '@/common/text'
import { clock } from '@/common/time'
import { timelineEnd } from '@/common/timeline'
import { allLines, allShots, type LineTiming, type Storyboard } from '@/making/script'
import type { AutoAssets, LineAsset, ShotAsset, SoundAsset } from '../records'
import { shapeOf } from '../shape'
import { clipTitle, inRow, mediumName, onTrack, placedClip } from './clips'

/** A clip may carry its line when both begin and end together, in seconds. */
const TOGETHER_S = 0.02
/**
 * Seconds that differ by less than this count as equal, which absorbs the rounding of
 * floating-point sums.
 */
const TOUCH_S = 0.000001
/** So much of a line is the silence behind its last word. */
const LAST_WORD_S = 0.1

type Span = { startS: number; endS: number }
/**
 * Spans that only touch don't overlap: one that ends at 4 s and one that begins at 4 s fail the
 * test, as 4 is not below 3.999999.
 */
const overlaps = (a: Span, b: Span) => a.startS < b.endS - TOUCH_S && b.startS < a.endS - TOUCH_S

export interface CommitRequest {
  runId: string
  /** The project as it stands at this moment. */
  baseState: EditorState
  storyboard: Storyboard
  /**
   * Its times count from the beginning of the film at 0, not from the beginning of the project.
   */
  layout: Pick<LineTiming, 'shots' | 'lines' | 'totalSeconds' | 'warnings'>
  assets: AutoAssets
  captionClips?: readonly TimelineClip[] | null
  titleClip?: TimelineClip | null
}

/**
 * The asset's own engine comes first, since clips of one film may name different ones; null when
 * the id is not known.
 */
const engineOf = ({ engineId }: ShotAsset, storyboard: Storyboard): VideoEngine | null =>
  videoEngineById(engineId ?? storyboard.brief.engineId ?? DEFAULT_VIDEO_ENGINE_ID)

/** The rate that most clips have; smoothed ones have twice that of their engine. */
export function commitFrameRate(storyboard: Storyboard, { shots }: Pick<AutoAssets, 'shots'>): number {
  // Stills and clips without a known rate return an empty list, which flatMap drops, so they have
  // no vote. A smoothed clip, known by its raw file, of an engine with 16 pictures a second votes
  // for 32.
  const rates = Object.values(shots).flatMap((asset) => {
    const fps = asset.kind === 'image' ? 0 : (engineOf(asset, storyboard)?.fps ?? 0)
    return fps > 0 ? fps * (asset.raw ? 2 : 1) : []
  })
  return mostOf(rates.toSorted((a, b) => b - a)) ?? engineFps(storyboard.brief.engineId)
}

/** Lines that are heard in the clip that shows their speaker. */
function carriedLines({ layout, assets, storyboard }: CommitRequest): Map<string, string> {
  // Maps shots to the line they carry. With a shot from 4 s that lasts 5 s, a recorded line from
  // 4.01 s that lasts 5.01 s is carried, but one from 4.05 s is not. A shorter line passes too.
  // Each line goes to the first shot that qualifies, or it would be heard twice.
  const byShot = new Map<string, string>()
  for (const shot of layout.shots) {
    const asset = assets.shots[shot.id]
    if (!asset?.voiced || !asset.voicedWhole || !engineOf(asset, storyboard)?.voicedClipHasLine) continue
    const line = layout.lines.find(({ id }) => id === asset.voicedLineId)
    const isWhole =
      line &&
      assets.lines[line.id] &&
      Math.abs(line.startS - shot.startS) <= TOGETHER_S + TOUCH_S &&
      line.durationS <= shot.durationS + TOGETHER_S + TOUCH_S
    if (isWhole && ![...byShot.values()].includes(line.id)) byShot.set(shot.id, line.id)
  }
  return byShot
}

/** How loud a clip is beside its words and its noises. */
function volumeOf(
  asset: ShotAsset,
  engine: VideoEngine | null,
  { hasLine, isUnderSpeech, hasNoise }: { hasLine: boolean; isUnderSpeech: boolean; hasNoise: boolean },
): number {
  if (asset.kind === 'image') return 0
  // Whose mouth was made to follow a recording has it as its sound.
  if (asset.lipsynced || (asset.voiced && engine?.voicedClipHasLine)) return hasLine ? 100 : 0
  // The engine's own sound gives way to a separate noise for the same shot.
  if (engine?.ownSound && !asset.voiced && hasNoise) return 0
  // Clips of an engine that is no longer offered keep what sound they have.
  const isSilent = engine && !engine.nativeAudio && !engine.ownSound
  // With an unknown engine, null makes this falsy, so the clip is heard: at 40 while somebody
  // speaks on the voice track, else at 100.
  return isSilent ? 0 : isUnderSpeech ? 40 : 100
}

/** What puts the material of a run into a project, as ordinary tracks and clips. */
export function buildAutoCommit(request: CommitRequest) {
  const { runId, baseState, storyboard, layout, assets, captionClips, titleClip } = request
  const { brief } = storyboard
  const ratio = aspectRatioById(brief.ratioId) ?? aspectRatioById('16:9')!
  const fps = commitFrameRate(storyboard, assets)
  const shots = byId(allShots(storyboard))
  const texts = new Map(allLines(storyboard).map((line) => [line.id, line.text]))
  const actions: EditorAction[] = []
  const media = (item: MediaItem) =>
    void actions.push(listing(baseState, { ...item, source: 'ai-generated' }))

  // What is seen in a project keeps its size and rate; under a song of their own the film begins with it.
  const seen = baseState.tracks.filter((track) => !holdsSounds(track) && !track.hidden)
  // A project without clips counts as empty too, since every() holds for an empty list. The film
  // then sets the canvas and the rate; otherwise it adapts to those of the project.
  const isEmpty = clipsOfFilm(baseState).every(({ type }) => type === 'audio')
  const rate = isEmpty ? fps : baseState.fps || fps
  const onFrame = (seconds: number) => Math.round(seconds * rate) / rate
  if (isEmpty)
    actions.push(
      actionWith('SET_CANVAS_SETTINGS', {
        width: ratio.width,
        height: ratio.height,
        aspectRatio: ratio.id,
        fps,
      }),
    )

  // It covers nothing that the user has.
  const startS = isEmpty ? 0 : Math.ceil(timelineEnd(seen) * rate - TOUCH_S) / rate
  // The start was rounded up to a whole frame: existing pictures that end at 10.01 s put the film
  // at frame 241 with 24 frames a second. Ids stay the same, so links made by id still hold.
  const behind = (clips: readonly TimelineClip[]) =>
    startS === 0 ? clips : clips.map((clip) => ({ ...clip, start: clip.start + startS }))

  const { width, height } = isEmpty ? ratio : baseState.canvasSettings
  const { ratioId } = isEmpty ? { ratioId: ratio.id } : shapeOf(baseState)
  const isForFrame = ratioId === ratio.id

  const carried = carriedLines(request)
  // Only recorded lines that no clip carries get a voice clip. They alone lower other sounds, so a
  // clip is not turned down because of its own line.
  const spoken = layout.lines.filter(({ id }) => assets.lines[id] && ![...carried.values()].includes(id))
  const isUnderSpeech = (span: Span) => spoken.some((line) => overlaps(span, line))

  // Has the same order and length as videoClips; the linking of noises below relies on that.
  const placedShots = layout.shots.filter(({ id }) => assets.shots[id])
  const videoClips = placedShots.map((placed) => {
    const { id, startS, endS, durationS, sourceSeconds } = placed
    const asset = assets.shots[id]!
    const action = shots.get(id)?.action || id
    const { mediaId, url, path, thumbnail = null, kind, width, height } = asset
    media({
      id: mediaId,
      name: mediumName(action),
      type: kind,
      url,
      path,
      thumbnail,
      duration: sourceSeconds || durationS,
      ...(width && { width, height }),
    })
    // Both ends are rounded and the duration is their difference, so neighbours meet exactly. At
    // 24 frames a second, 1.03 to 2.06 s becomes frames 25 to 49. Rounding the length by itself
    // would give 25 frames and run one frame into the next clip.
    return placedClip({
      runId,
      type: kind,
      file: asset,
      title: clipTitle(action),
      fills: isForFrame,
      start: onFrame(startS),
      duration: onFrame(endS) - onFrame(startS),
      sourceSeconds: sourceSeconds || durationS,
      volume: volumeOf(asset, engineOf(asset, storyboard), {
        hasLine: carried.has(id),
        isUnderSpeech: isUnderSpeech(placed),
        hasNoise: Boolean(assets.sfx[id]),
      }),
    })
  })
  const endS = Math.max(0, ...videoClips.map(clipEnd))
  /** The film ends with its last picture: a longer caption or sound would go on over black. */
  const withPictures = (clips: readonly TimelineClip[], most = Number.POSITIVE_INFINITY) =>
    clips.flatMap((clip) => {
      // A voice clip that is 0.05 s too long loses that bit of silence, but one that is 0.3 s too
      // long stays whole, as words would be cut off. Captions and noises have no such limit.
      // Without any pictures nothing is trimmed.
      const over = clipEnd(clip) - endS
      if (endS === 0 || over < TOUCH_S || over > most) return clip
      // What would last 0.02 s or less is dropped. An out point moves by the same amount, so that
      // it still fits the duration.
      const duration = clip.duration - over
      return duration > TOGETHER_S
        ? { ...clip, duration, ...(clip.outPoint && { outPoint: clip.outPoint - over }) }
        : []
    })
  // Also registers the file as a medium, so each call adds to the actions. A file without a known
  // length is taken to last as long as its place.
  const soundClip = (
    { durationS, ...file }: LineAsset | SoundAsset,
    text: string | null | undefined,
    runPart: RunPart,
    place: { start: number; duration: number; volume: number },
  ) => {
    const { mediaId: id, url, path } = file
    const sourceSeconds = durationS || place.duration
    media({ id, name: mediumName(text), type: 'audio', url, path, duration: sourceSeconds })
    const clip = placedClip({ runId, type: 'audio', file, title: clipTitle(text), sourceSeconds, ...place })
    return { ...clip, runPart }
  }
  const lineClips = spoken.map(({ id, startS: start, durationS: duration }) =>
    soundClip(assets.lines[id]!, texts.get(id), 'voice', { start, duration, volume: 100 }),
  )
  const noises = layout.shots.filter(({ id }) => assets.sfx[id])
  const noiseClips = noises.map(({ id, startS: start, durationS }) => {
    const asset = assets.sfx[id]!
    // A noise ends with its shot or with its file, whichever is first.
    const duration = Math.min(durationS, asset.durationS || durationS)
    const volume = isUnderSpeech({ startS: start, endS: start + duration }) ? 30 : 70
    return soundClip(asset, shots.get(id)?.sfx ?? asset.text, 'sound', { start, duration, volume })
  })

  const end = baseState.tracks.length
  // Each track is planned against baseState, not against the result of the tracks before it. That
  // is why the position of the noises counts a newly added voice track itself. Without clips there
  // is neither a track nor an action.
  const lay = (clips: readonly TimelineClip[], label: string, target: Parameters<typeof onTrack>[2]) => {
    if (clips.length === 0) return null
    const laid = onTrack(baseState, behind(inRow(clips, label)), target)
    actions.push(...laid.actions)
    return laid
  }
  const video = lay(videoClips, 'Videospur', { type: 'video', name: 'KI-Video', position: 0 })
  const audio = lay(withPictures(lineClips, LAST_WORD_S), 'Sprachspur', {
    type: 'audio',
    name: 'Sprecher',
    position: end,
  })
  const sfx = lay(withPictures(noiseClips), 'Geräuschspur', {
    type: 'audio',
    name: 'Geräusche',
    position: end + (audio?.added ? 1 : 0),
    isNew: true,
  })
  // Whatever is cut later, each of them stays with its picture.
  for (const [at, { id }] of noises.entries()) {
    // A noise whose shot has no picture finds index -1, hence undefined, and stays unlinked.
    const picture = videoClips[placedShots.findIndex((shot) => shot.id === id)]
    if (picture) actions.push(actionWith('LINK_CLIPS', { clipId1: picture.id, clipId2: noiseClips[at]!.id }))
  }
  // The smaller factor keeps text inside the canvas: from 1920×1080 to 1080×1920 it is 0.5625, not
  // 1.78. In an empty project it is 1.
  const inFrame = (clip: TimelineClip) =>
    scaledText(clip, Math.min(width / ratio.width, height / ratio.height))
  const captions = withPictures((brief.subtitles && captionClips) || []).map(inFrame)
  // The picture would hide them on a track behind its own.
  const before = video?.added ? 0 : baseState.tracks.findIndex(({ id }) => id === video?.trackId)
  const subtitles = lay(captions, 'Untertitelspur', {
    type: 'text',
    name: 'Untertitel',
    position: 0,
    before: Math.max(0, before),
  })
  const title = lay(titleClip ? [inFrame(titleClip)] : [], 'Titelspur', {
    type: 'text',
    name: 'Titel',
    position: 0,
    isNew: true,
  })

  // Somebody may have silenced the sound of their own pictures.
  const asMade = new Map(videoClips.map(({ id }) => [id, 100]))
  // Comes after all tracks, because it works from the actions gathered so far; a track laid later
  // would be missing from them.
  actions.push(...heardAsMade(changedAlone(baseState, actions), asMade, startS))

  const stills = placedShots.filter(({ id }) => assets.shots[id]!.substituted).length
  return {
    actions,
    warnings: [
      ...layout.warnings,
      ...(startS > 0 ? [`Der Film beginnt hinter deinen Clips, bei ${clock(startS)}.`] : []),
      ...(isForFrame
        ? []
        : [
            `Der Film ist ${ratio.id}, das Projekt nicht: Bis du dessen Format änderst, hat er schwarze Ränder.`,
          ]),
      ...(stills > 0
        ? [`${stills} Shot(s) konnten nicht erzeugt werden und wurden durch ein Standbild ersetzt.`]
        : []),
    ],
    summary: {
      videoTrackId: video?.trackId ?? null,
      audioTrackId: audio?.trackId ?? null,
      sfxTrackId: sfx?.trackId ?? null,
      subtitleTrackId: subtitles?.trackId ?? null,
      titleTrackId: title?.trackId ?? null,
      shotCount: videoClips.length,
      lineCount: lineClips.length,
      sfxCount: noiseClips.length,
      captionCount: captions.length,
      startS,
      totalSeconds: endS || layout.totalSeconds,
      ratioId,
      fps: rate,
      seamless: brief.cuts === false,
    },
  }
}
