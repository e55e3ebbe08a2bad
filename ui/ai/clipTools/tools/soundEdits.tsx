import { unzipSync } from 'fflate'
import { useEffect } from 'react'
import { base64Of } from '@/common/media'
import { inWords } from '@/common/reasons'
import { germanName } from '@/common/speech'
import { playedSourceLength } from '@/common/speed'
import { createStore } from '@/common/store'
import { addAIResultToMediaLibrary, generateFoley, loadCloud, whyNotLocal } from '@/making/generation'
import { ElevenLabsClient } from '@/making/voices'
import type { Sendable } from '@/making/world/media'
import { keyStatus } from '@/making/world/proxy'
import { JobFailedError } from '@/making/world/services'
import { followLocalServer } from '@/ui/ai/backends'
import { useStoreSelector } from '@/ui/editor/state'
import { MenuButton, useLoaded } from '@/ui/shell/kit'
import { bringHome } from '../bringHome'
import type { MediaTool } from '../MediaTool'
import { AROUND_S, type HeardPart, typeByName, withHeardPart, withShownPart } from '../source'
import { LanguageChoice } from './LanguageChoice'
import { needsKey, needsSound, needsSource } from './picture'

/** Counts how often the local server was asked: its answer decides what can start. */
const looks = createStore(0)

function LocalServer() {
  useEffect(() => followLocalServer(() => looks.set((count) => count + 1)), [])
  return null
}

const MAKING = 'Geräusche entstehen'
/** The engine makes no more at once. */
const LONGEST_S = 60

export const foley: MediaTool = {
  id: 'foley',
  title: 'Ton zum Bild',
  icon: 'graphic_eq',
  marker: 'aiFoley',
  kind: 'audio',
  isBeside: true,
  choice: looks,
  Leading: LocalServer,
  blocked: (clip, media) =>
    needsSource(clip, media) ??
    whyNotLocal('foley') ??
    (playedSourceLength(clip) > LONGEST_S
      ? 'Geht für höchstens eine Minute: Schneide den Clip zuerst'
      : null),
  about: () =>
    'Macht Geräusche zu dem, was man sieht: für Clips ohne Ton. Das geschieht auf diesem Computer.',
  async work({ clip, media, signal, throwIfCancelled, setPhase, setProgress, step }) {
    step('Lade Video')
    const { compressClip } = await loadCloud()
    const { film, from } = await withShownPart(clip, media, async (part) => {
      throwIfCancelled()
      // The engine looks at small pictures anyway.
      const small = await compressClip(part.file, { purpose: 'foley', isHidden: true }, throwIfCancelled)
      return { film: { base64: await base64Of(small), mimeType: small.type }, from: part.from }
    })
    step(MAKING)
    const { url } = await generateFoley(film, {
      seconds: playedSourceLength(clip),
      signal,
      onProgress: setProgress,
      onEvent: ({ stage, summary }) => stage === 'queue' && setPhase(summary || MAKING),
    })
    const name = `${media?.name ?? clip.title ?? 'Clip'} (Geräusche)`
    return { url, name, marker: { begins: from } }
  },
}

interface Choice {
  id: string
  name: string
}

/** Who speaks the next recording that changes its voice. */
export const newVoice = createStore<Choice | null>(null)

/** The account's voices, or why there are none. */
async function accountVoices(): Promise<{ voices: readonly Choice[]; why: string }> {
  const missing = needsKey('elevenlabs', 'ElevenLabs')
  if (missing) return { voices: [], why: missing }
  return ElevenLabsClient.getVoices().then(
    (voices) => ({ voices, why: 'In diesem Konto gibt es keine Stimmen.' }),
    (error) => ({ voices: [], why: inWords(error) }),
  )
}

function VoiceChoice() {
  const keys = useStoreSelector(keyStatus)
  const { voices = [], why } = useLoaded(accountVoices, keys) ?? {}
  const chosen = useStoreSelector(newVoice)
  const entries = voices.map(({ id, name }) => ({
    label: name,
    checked: id === chosen?.id,
    onSelect: () => newVoice.set({ id, name }),
  }))
  return (
    <MenuButton
      icon="record_voice_over"
      size="xs"
      title={chosen ? `Stimme: ${chosen.name}` : 'Stimme wählen'}
      entries={entries.length > 0 ? entries : [{ heading: why || 'Stimmen werden geladen…' }]}
    />
  )
}

export const voiceSwap: MediaTool = {
  id: 'voice-swap',
  title: 'Stimme tauschen',
  icon: 'swap_horiz',
  marker: 'aiVoiceSwap',
  kind: 'audio',
  isAnew: true,
  isHeard: true,
  isBeside: true,
  isInstead: true,
  choice: newVoice,
  Leading: VoiceChoice,
  blocked: (clip, media) =>
    needsKey('elevenlabs', 'ElevenLabs') ??
    needsSound(clip, media) ??
    (newVoice.get() ? null : 'Zuerst Stimme wählen (Sprecher-Symbol)'),
  about: () =>
    'Dieselben Worte mit derselben Betonung, von einer anderen Stimme. Der Ton geht zu ElevenLabs.',
  async work({ clip, media, signal, step }) {
    const { id, name } = newVoice.get()!
    step('Lade Audio')
    return withHeardPart(clip, media, async ({ recording, from }) => {
      step('Stimme tauschen', 40)
      const modelId = 'eleven_multilingual_sts_v2'
      const spoken = await ElevenLabsClient.speechToSpeech(recording, id, { modelId, signal })
      return {
        url: URL.createObjectURL(spoken),
        name: `${media?.name ?? clip.title ?? 'Aufnahme'} (${name})`,
        marker: { begins: from },
      }
    })
  },
}

/** What the next recording is translated into. */
const language = createStore<string>('en')

export const dubbing: MediaTool = {
  id: 'dubbing',
  title: 'Ton übersetzen',
  icon: 'g_translate',
  marker: 'aiDubbedSound',
  kind: 'audio',
  isHeard: true,
  isBeside: true,
  isInstead: true,
  isTranslation: true,
  choice: language,
  Leading: () => <LanguageChoice title="Sprache des Tons" store={language} />,
  blocked: (clip, media) => needsKey('elevenlabs', 'ElevenLabs') ?? needsSound(clip, media),
  about: () =>
    `Spricht die Aufnahme in einer anderen Sprache neu, mit denselben Stimmen: ${germanName(language.get())}. Der Ton geht zu ElevenLabs.`,
  async work(task) {
    const { clip, media, signal, step } = task
    const target = language.get()
    step('Lade Audio')
    const { pollJob, orderedOnce, fileMark } = await loadCloud()
    const name = media?.name ?? clip.title ?? 'Aufnahme'

    async function order(recording: Sendable) {
      const answer = await ElevenLabsClient.dub(recording, target, { name, signal })
      const { dubbing_id: id } = answer as { dubbing_id?: string }
      if (!id) throw new Error('ElevenLabs hat den Auftrag nicht angenommen.')
      return id
    }
    const wait = (id: string) =>
      pollJob({
        looks: 240,
        timedOut: () => new Error('ElevenLabs hat zu lange gebraucht. Versuche es später noch einmal.'),
        async look(index) {
          step(null, Math.min(90, 20 + index))
          const { status, error } = (await ElevenLabsClient.getDubbingStatus(id)) as {
            status?: string
            error?: string
          }
          if (status === 'failed')
            throw new JobFailedError(
              'ElevenLabs',
              error || 'ElevenLabs konnte die Aufnahme nicht übersetzen.',
            )
          if (status !== 'dubbed') return undefined
          return { url: URL.createObjectURL(await ElevenLabsClient.getDubbedAudio(id, target)) }
        },
      })

    return withHeardPart(clip, media, async ({ recording, from }) => {
      step('Übersetzen', 20)
      const request = ['dubbing', await fileMark(recording), target]
      const title = `${name} (${germanName(target)})`
      const made = await bringHome(task, 'audio', title, (take) =>
        orderedOnce({ request, order: () => order(recording), wait, take }),
      )
      return { ...made, marker: { begins: from } }
    })
  },
}

const STEMS: Readonly<Record<string, string>> = {
  vocals: 'Gesang',
  drums: 'Schlagzeug',
  bass: 'Bass',
  guitar: 'Gitarre',
  piano: 'Klavier',
  other: 'Rest',
  instrumental: 'Instrumente',
}

export const stemSeparation: MediaTool = {
  id: 'stems',
  title: 'Spuren trennen',
  icon: 'call_split',
  marker: 'aiStems',
  kind: 'audio',
  isBeside: true,
  isInstead: true,
  blocked: (clip, media) => needsKey('elevenlabs', 'ElevenLabs') ?? needsSound(clip, media),
  about: () =>
    'Trennt ein Musikstück in Gesang, Schlagzeug und weitere Spuren. Sie kommen in die Medien. Die Musik geht dafür zu ElevenLabs.',
  async work({ project, clip, media, signal, throwIfCancelled, step }) {
    step('Lade Audio')
    const name = media?.name ?? clip.title ?? 'Musik'
    const separate = async ({ recording, from: begins }: HeardPart) => {
      step('Spuren trennen', 30)
      const packed = await ElevenLabsClient.separateStems(recording, { signal })
      throwIfCancelled()
      const stems = Object.entries(unzipSync(new Uint8Array(await packed.arrayBuffer())))
      const others: string[] = []
      for (const [index, [path, data]] of stems.entries()) {
        const stem = path.replace(/^.*\//, '').replace(/\.\w+$/, '')
        const type = typeByName(path) ?? 'audio/mpeg'
        const url = URL.createObjectURL(new Blob([new Uint8Array(data)], { type }))
        const made = { url, name: `${name} (${STEMS[stem.toLowerCase()] ?? stem})` }
        if (index === stems.length - 1) return { ...made, marker: { others, begins } }
        others.push((await addAIResultToMediaLibrary(project, url, 'audio', made.name, signal)).mediaId)
        URL.revokeObjectURL(url)
      }
      throw new Error('ElevenLabs hat in diesem Stück nichts gefunden, das sich trennen lässt.')
    }
    return withHeardPart(clip, media, separate, { around: AROUND_S })
  },
}
