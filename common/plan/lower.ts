import { clipEnd, type EditorState } from '@/common/project'
import { Draft, type Effect, type LoweringOptions } from './draft'
import { clearLine, formatLine } from './frame'
import { boxLine, clipLine, insertLine, transitionLine, wholeSources } from './pictures'
import { type PlanKind, type PlanLine, readPlan } from './read'
import { duckingLine, musicLine, soundLine, soundTypeLine, trackLine, unsaidVoice, voiceLine } from './sounds'
import type { PlanLowering } from './types'
import { Unfit } from './unfit'
import { captionLine, endingLine, fileLine, graphicLine, thumbnailLine } from './wishes'

const LINES: Record<PlanKind, (line: PlanLine, draft: Draft) => Effect> = {
  'clear track': clearLine,
  Format: formatLine,
  Clip: clipLine,
  Insert: insertLine,
  Sticker: insertLine,
  Sprecher: voiceLine,
  'Auf Box begrenzen': boxLine,
  Übergang: transitionLine,
  'Clip-Typ': soundTypeLine,
  Spur: trackLine,
  'Auto-Ducking': duckingLine,
  Musik: musicLine,
  Sound: soundLine,
  Grafik: graphicLine,
  Untertitel: captionLine,
  Ende: endingLine,
  Thumbnail: thumbnailLine,
  Ausgabe: fileLine,
}

/** The different sources that a film shows; what was found outside is none. */
function sourcesIn({ tracks, media }: EditorState): Set<string> {
  const outside = new Set(media.filter(({ outsideClip }) => outsideClip).map(({ id }) => id))
  const shown = tracks.flatMap(({ clips }) => clips.filter(({ type }) => type === 'video'))
  return new Set(shown.flatMap(({ mediaId }) => (mediaId && !outside.has(mediaId) ? [mediaId] : [])))
}

/** Where the last picture or voice ends. */
const filmEnd = ({ tracks }: EditorState) =>
  Math.max(
    0,
    ...tracks.flatMap(({ type, clips }) =>
      clips
        .filter(({ props }) => type === 'video' || (type === 'audio' && props?.isSpeech === true))
        .map(clipEnd),
    ),
  )

/** Turns a plan into edits of the film, and into what a run has to find or make for it. */
export function lowerPlan(state: EditorState, text: string, options: LoweringOptions = {}): PlanLowering {
  const draft = new Draft(state, options)
  const lines = readPlan(text)
  const known = lines.filter((line): line is PlanLine & { kind: PlanKind } => line.kind !== null)

  function attempt(work: () => Effect, raw: string) {
    try {
      draft.take(work(), raw)
    } catch (error) {
      if (!(error instanceof Unfit)) throw error
      draft.notes.push(`${raw} — ${error.message}`)
    }
  }
  const run = (fits: (kind: PlanKind) => boolean) => {
    for (const line of known) if (fits(line.kind)) attempt(() => LINES[line.kind](line, draft), line.raw)
  }

  run((kind) => kind === 'clear track')
  run((kind) => kind === 'Format')
  if (known.length > 0) {
    const shown = sourcesIn(draft.state)
    const isCut = known.some(({ kind }) => kind === 'Clip')
    const sources = draft.sources.flatMap((id) => state.media.find((medium) => medium.id === id) ?? [])
    if (!isCut && sources.length > 0 && !sources.some(({ id }) => shown.has(id)))
      attempt(() => wholeSources(draft, sources), sources.map(({ name }) => name).join(', '))
    const voice = state.media.find(({ id }) => id === options.narration)
    const isSaid = known.some(({ kind }) => kind === 'Sprecher')
    const isThere = draft.state.tracks.some(({ clips }) => clips.some(({ mediaId }) => mediaId === voice?.id))
    if (voice && !isSaid && !isThere) attempt(() => unsaidVoice(draft, voice), voice.name)
  }
  run((kind) => kind !== 'clear track' && kind !== 'Format')

  const end = filmEnd(draft.state)
  const musicRequests = draft.music.map((music) => ({
    ...music,
    endS: music.endS ?? Math.max(music.startS, end),
  }))
  return {
    isPlan: known.length > 0,
    actions: draft.actions,
    imports: sourcesIn(draft.state).size,
    keptTracks: [...draft.kept],
    unrecognizedLines: lines.filter(({ kind }) => kind === null).map(({ raw }) => raw),
    recognizedUnapplied: draft.notes,
    featureFlagDisabled: [],
    musicRequest: musicRequests[0] ?? null,
    musicRequests,
    ...draft.requests,
  }
}
