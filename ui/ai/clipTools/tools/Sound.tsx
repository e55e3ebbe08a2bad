import { soundSourceOf } from '@/common/audio'
import { withComma } from '@/common/basics'
import { actionWith, heldClips, piecesOf, piecesOfTake } from '@/common/editing'
import { addAIResultToMediaLibrary } from '@/making/generation'
import { ElevenLabsClient } from '@/making/voices'
import { persistBlobToProjectPath } from '@/making/world/media'
import { currentProject } from '@/making/world/projects'
import { useEditorSelector } from '@/ui/editor/state'
import { AiToolSection } from '../AiToolSection'
import type { ToolTask } from '../MediaTool'
import { remixClip, targetLength } from '../remix/remixClip'
import { type AiResultMarker, markerAction, markerOf } from '../results'
import { AROUND_S, type HeardPart, withHeardPart } from '../source'
import { type ToolClip, useClipTool } from '../useClipTool'
import { needsKey, needsSound, needsSource } from './picture'

const needsToSound = ({ audio }: ToolClip['clip']) =>
  audio?.muted ? 'Der Clip ist stumm: Sein Ton liegt auf einer Tonspur, oder er ist aus' : null

const REMIX = { id: 'remix', title: 'Auto-Remix', icon: 'music_note', marker: 'aiRemix' } as const

export function AutoRemixSection({ clip, media }: ToolClip) {
  const { frame, marker, forget, start } = useClipTool(REMIX, clip)
  const target = useEditorSelector((state) => targetLength(state.tracks, clip))
  return (
    <AiToolSection
      {...frame}
      hasResult={Boolean(marker?.duration)}
      again
      blockedReason={
        needsSource(clip, media) ??
        needsToSound(clip) ??
        (target > 0 ? null : 'Keine Zieldauer — Video fehlt')
      }
      onStart={() => void start((context) => remixClip({ ...context, clip, media }))}
      onDelete={forget}
    >
      <p className="text-muted text-xs">
        {marker?.duration
          ? `Jetzt ${withComma(clip.duration, 1)} s lang.`
          : 'Kürzt oder verlängert Musik auf die Länge des Videos.'}
      </p>
    </AiToolSection>
  )
}

const WAITING = 'aiVoiceIsolate'
type Voice = Pick<AiResultMarker, 'url' | 'span'>

/** Has the clip speak with its cleaned voice; of one that is locked by now, the voice waits with it. */
function speakWith({ url, span }: Voice, { project, clip }: ToolTask, begunAt: number) {
  const { tracks } = project.state()
  const held = heldClips(tracks)
  const pieces = piecesOf(tracks, clip.id)
  const free = pieces.flatMap(({ id }) => (held.has(id) ? [] : [id]))
  const waits = free.length < pieces.length
  // Whoever takes a cut back hears it, too.
  const speaking = new Set(waits ? free : [clip.id, ...free])
  const props = { enhancedAudioSrc: url, enhancedAudioSpan: span ?? null }
  const note = waits ? { url, span } : undefined
  project.apply(
    [
      ...(note || markerOf(clip, WAITING) ? markerAction(project, clip.id, WAITING, note) : []),
      ...[...speaking].map((clipId) => actionWith('UPDATE_CLIP_PROPS', { clipId, props })),
    ],
    { label: 'Stimme optimieren', begunAt },
  )
  if (waits)
    throw new Error(
      'Der Clip ist inzwischen gesperrt und klingt wie zuvor. Seine Stimme ist fertig: Entsperre ihn und starte noch einmal, dann bekommt er sie gleich.',
    )
}

/** Paid voices that found no room on the disk, by clip and medium: they are not ordered again. */
const unsaved = new Map<string, { sound: Blob; span: Voice['span'] }>()

async function orderVoice({ clip, media, signal, step }: ToolTask) {
  step('Lade Audio', 20)
  const isolate = async ({ recording, from, to }: HeardPart) => {
    step('Stimme isolieren', 40)
    const sound = await ElevenLabsClient.isolateAudio(recording, signal)
    return { sound, span: to === undefined ? null : { from, to } }
  }
  return withHeardPart(clip, media, isolate, { around: AROUND_S })
}

export async function isolateVoice(task: ToolTask) {
  const { project, clip, media, signal, throwIfCancelled } = task
  const begunAt = Date.now()
  const waiting = markerOf(clip, WAITING)
  if (waiting) return speakWith(waiting, task, begunAt)
  const key = `${clip.id} ${clip.mediaId}`
  const voice = unsaved.get(key) ?? (await orderVoice(task))
  throwIfCancelled()
  const [take] = piecesOfTake(project.state(), clip)
  if (!take) {
    const address = URL.createObjectURL(voice.sound)
    const name = `${media?.name ?? clip.title ?? 'Aufnahme'} (Stimme)`
    await addAIResultToMediaLibrary(project, address, 'audio', name, signal)
    URL.revokeObjectURL(address)
    throw new Error(
      'Der Clip wurde inzwischen gelöscht oder zeigt etwas anderes. Seine Stimme liegt bei den Medien.',
    )
  }
  const kept = await persistBlobToProjectPath(project.path, voice.sound, 'audio', 'cleaned-voice')
  if (!kept) {
    unsaved.set(key, voice)
    throw new Error(
      'Die Stimme konnte nicht im Projekt gespeichert werden. Ist auf dem Datenträger noch Platz? Sie bleibt, bis du Zerquill schließt: Starte noch einmal, dann bekommt der Clip sie gleich.',
    )
  }
  unsaved.delete(key)
  // Stopped at the last moment, it leaves no file.
  if (signal.aborted)
    await globalThis.desktopApi?.assetAPI.remove(project.path, kept.id, true).catch(() => {})
  throwIfCancelled()
  const { from, to } = voice.span ?? { from: 0, to: media?.duration || Number.MAX_SAFE_INTEGER }
  const span = take.later ? { from: from - take.later, to: to - take.later } : voice.span
  speakWith({ url: kept.url, span }, task, begunAt)
}

const ISOLATE = {
  id: 'voice-isolate',
  title: 'Stimme optimieren',
  icon: 'volume',
  marker: 'aiVoiceClone',
} as const

export function VoiceIsolateSection({ clip, media }: ToolClip) {
  const { frame, start, endOwn } = useClipTool(ISOLATE, clip)
  const remove = () => {
    const props = { enhancedAudioSrc: null, enhancedAudioSpan: null }
    const recorded = actionWith('UPDATE_CLIP_PROPS', { clipId: clip.id, props })
    currentProject.get()?.apply([recorded], { label: 'Ursprünglicher Ton' })
    endOwn()
  }
  const cleaned = clip.props?.enhancedAudioSrc
  const isClean = Boolean(cleaned)
  const blocked =
    needsKey('elevenlabs', 'ElevenLabs') ??
    needsToSound(clip) ??
    needsSound(clip, media) ??
    (clip.isReversed ? 'Rückwärts ist keine Stimme zu verstehen' : null)
  return (
    <AiToolSection
      {...frame}
      hasResult={isClean}
      blockedReason={blocked}
      onStart={() => void start((context) => isolateVoice({ ...context, clip, media }))}
      onDelete={remove}
    >
      {(isClean || blocked === null) && (
        <p className="text-muted text-xs">
          {!isClean
            ? 'Befreit die Stimme von Geräuschen. Der Ton geht dafür zu ElevenLabs.'
            : soundSourceOf(clip, media).address === cleaned
              ? 'Die Stimme ist von ihrer Umgebung befreit.'
              : 'Der Clip spielt jetzt mehr oder rückwärts und klingt darum wie aufgenommen. Entferne das Ergebnis, um ihn neu zu optimieren.'}
        </p>
      )}
    </AiToolSection>
  )
}

const DEFAULT_NAME = 'Geklonte Stimme'
/** The service takes recordings of 10 MB, in stereo less than a minute. */
const SAMPLE = { longest: 55, mayBeAll: true }

export async function cloneClipVoice({ project, clip, media, signal, throwIfCancelled, step }: ToolTask) {
  const begunAt = Date.now()
  const name = clip.title || DEFAULT_NAME
  step('Lade Audio', 20)
  // Others may speak in the rest of the recording.
  const clone = ({ recording }: HeardPart) => {
    step('Stimme klonen', 50)
    return ElevenLabsClient.cloneVoice(name, [recording], { signal })
  }
  const { voice_id: voiceId } = await withHeardPart(clip, media, clone, SAMPLE)
  throwIfCancelled()
  ElevenLabsClient.clearVoicesCache()
  await ElevenLabsClient.getVoices().catch(() => {})
  throwIfCancelled()
  const isThere = piecesOfTake(project.state(), clip).length > 0
  if (!isThere)
    throw new Error(
      `Der Clip wurde inzwischen gelöscht oder zeigt etwas anderes. Seine Stimme heißt unter „Stimmen“ „${name}“.`,
    )
  const notes = markerAction(project, clip.id, 'aiVoiceClone', { voiceId, name })
  project.apply(notes, { label: 'Voice Cloning', begunAt })
}

const CLONE = {
  id: 'voice-clone',
  title: 'Voice Cloning',
  icon: 'record_voice_over',
  marker: 'aiVoiceClone',
} as const

export function VoiceCloneSection({ clip, media }: ToolClip) {
  const { frame, marker, forget, start } = useClipTool(CLONE, clip)
  return (
    <AiToolSection
      {...frame}
      hasResult={Boolean(marker?.voiceId)}
      blockedReason={needsKey('elevenlabs', 'ElevenLabs') ?? needsSound(clip, media)}
      onStart={() => void start((context) => cloneClipVoice({ ...context, clip, media }))}
      onDelete={forget}
    >
      <p className="text-muted text-xs">
        {marker?.voiceId
          ? `Diese Stimme spricht jetzt auch andere Texte: Wähle „${marker.name ?? clip.title ?? DEFAULT_NAME}“ unter „Stimmen“. Sie gehört zu dem ElevenLabs-Konto, das sie gelernt hat.`
          : 'Lädt die erste Minute dieses Clips zu ElevenLabs hoch, das die Stimme daraus lernt. Frage die Person, der sie gehört.'}
      </p>
    </AiToolSection>
  )
}
