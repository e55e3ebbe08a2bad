import { withComma } from '@/common/basics'
import type { MediaItem, TimelineClip } from '@/common/project'
import { ElevenLabsClient } from '@/making/voices'
import { persistBlobToProjectPath } from '@/making/world/media'
import { currentProject } from '@/making/world/projects'
import { useEditorSelector } from '@/ui/editor/state'
import { AiToolSection } from '../AiToolSection'
import type { ToolTask } from '../MediaTool'
import { remixClip, targetLength } from '../remix/remixClip'
import { markerAction } from '../results'
import { loadAudioSource, loadHeardPart } from '../source'
import { useClipTool, useToolClip } from '../useClipTool'
import { needsKey, needsSource } from './picture'

interface ViewProps {
  clip: TimelineClip
  media: MediaItem | null
}

function Remix({ clip, media }: ViewProps) {
  const { job, marker, forget, start } = useClipTool(
    { id: 'remix', title: 'Auto-Remix', marker: 'aiRemix' },
    clip,
  )
  const target = useEditorSelector((state) => targetLength(state.tracks, clip))
  return (
    <AiToolSection
      title="Auto-Remix"
      icon="music_note"
      job={job}
      clipId={clip.id}
      hasResult={marker !== null}
      blockedReason={needsSource(clip, media) ?? (target > 0 ? null : 'Keine Zieldauer — Video fehlt')}
      onStart={() => void start((context) => remixClip({ ...context, clip, media }))}
      onDelete={forget}
    >
      <p className="text-muted text-xs">
        {marker?.duration
          ? `Jetzt ${withComma(marker.duration, 1)} s lang.`
          : 'Kürzt oder verlängert Musik auf die Länge des Videos.'}
      </p>
    </AiToolSection>
  )
}

export function AutoRemixSection() {
  const chosen = useToolClip()
  return chosen && <Remix {...chosen} />
}

/** Keeps the voice of a recording and drops what is around it. */
async function isolateVoice({ project, clip, media, throwIfCancelled, setPhase, setProgress }: ToolTask) {
  setPhase('Lade Audio')
  setProgress(20)
  const recording = await loadAudioSource(clip, media)
  throwIfCancelled()
  setPhase('Stimme isolieren')
  setProgress(40)
  const voice = await ElevenLabsClient.isolateAudio(recording)
  throwIfCancelled()
  const address = URL.createObjectURL(voice)
  const kept = await persistBlobToProjectPath(project.path, address, 'audio', 'ai-voice')
  URL.revokeObjectURL(address)
  if (!kept) throw new Error('Die Stimme konnte nicht im Projekt gespeichert werden.')
  // Stopped at the last moment, it leaves no file.
  await Promise.resolve()
    .then(throwIfCancelled)
    .catch(async (stopped) => {
      await globalThis.desktopApi?.assetAPI.remove(project.path, kept.id, true).catch(() => {})
      throw stopped
    })
  project.apply(
    [
      {
        type: 'UPDATE_CLIP_PROPS',
        payload: { clipId: clip.id, property: 'enhancedAudioSrc', value: kept.url },
      },
    ],
    { label: 'Stimme optimieren' },
  )
}

function VoiceIsolate({ clip, media }: ViewProps) {
  const { job, start, endOwn } = useClipTool(
    { id: 'voice-isolate', title: 'Stimme optimieren', marker: 'aiVoiceClone' },
    clip,
  )
  const remove = () => {
    currentProject.get()?.apply(
      [
        {
          type: 'UPDATE_CLIP_PROPS',
          payload: { clipId: clip.id, property: 'enhancedAudioSrc', value: null },
        },
      ],
      { label: 'Ursprünglicher Ton' },
    )
    endOwn()
  }
  const isClean = Boolean(clip.props?.enhancedAudioSrc)
  return (
    <AiToolSection
      title="Stimme optimieren"
      icon="volume"
      job={job}
      clipId={clip.id}
      hasResult={isClean}
      blockedReason={needsKey('elevenlabs', 'ElevenLabs') ?? needsSource(clip, media)}
      onStart={() => void start((context) => isolateVoice({ ...context, clip, media }))}
      onDelete={remove}
    >
      {isClean && <p className="text-muted text-xs">Die Stimme ist von ihrer Umgebung befreit.</p>}
    </AiToolSection>
  )
}

export function VoiceIsolateSection() {
  const chosen = useToolClip()
  return chosen && <VoiceIsolate {...chosen} />
}

const DEFAULT_NAME = 'Geklonte Stimme'

async function cloneClipVoice({ project, clip, media, throwIfCancelled, setPhase, setProgress }: ToolTask) {
  setPhase('Lade Audio')
  setProgress(20)
  // Others may speak in the rest of the recording.
  const { recording } = await loadHeardPart(clip, media)
  throwIfCancelled()
  setPhase('Stimme klonen')
  setProgress(50)
  const sample = new File([recording], `${clip.title || 'voice'}.wav`, {
    type: recording.type || 'audio/wav',
  })
  const { voice_id: voiceId } = await ElevenLabsClient.cloneVoice(clip.title || DEFAULT_NAME, [sample])
  throwIfCancelled()
  ElevenLabsClient.clearVoicesCache()
  await ElevenLabsClient.getVoices().catch(() => {})
  throwIfCancelled()
  project.apply(markerAction(project, clip.id, 'aiVoiceClone', { voiceId }), { label: 'Voice Cloning' })
}

function VoiceClone({ clip, media }: ViewProps) {
  const { job, marker, forget, start } = useClipTool(
    { id: 'voice-clone', title: 'Voice Cloning', marker: 'aiVoiceClone' },
    clip,
  )
  return (
    <AiToolSection
      title="Voice Cloning"
      icon="record_voice_over"
      job={job}
      clipId={clip.id}
      hasResult={Boolean(marker?.voiceId)}
      blockedReason={needsKey('elevenlabs', 'ElevenLabs') ?? needsSource(clip, media)}
      onStart={() => void start((context) => cloneClipVoice({ ...context, clip, media }))}
      onDelete={forget}
    >
      <p className="text-muted text-xs">
        {marker?.voiceId
          ? `Diese Stimme spricht jetzt auch andere Texte: Wähle „${clip.title || DEFAULT_NAME}“ unter „Stimmen“.`
          : 'Lädt den Ton dieses Clips zu ElevenLabs hoch, das die Stimme daraus lernt. Frage die Person, der sie gehört.'}
      </p>
    </AiToolSection>
  )
}

export function VoiceCloneSection() {
  const chosen = useToolClip()
  return chosen && <VoiceClone {...chosen} />
}
