import type { ReactNode } from 'react'
import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { withAudioEffect } from '@/common/audio'
import { createEditorHistory } from '@/common/editing'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import type { TimelineClip } from '@/common/project'
import { EditorContext } from '@/ui/editor/state'
import { ClipContext } from '../panel/ClipContext'
import { ClipTypeSection } from './ClipTypeSection'
import { AudioEffectsSections } from './EffectsSections'
import { FadesSection, VolumeSection } from './VolumeSections'

interface Row {
  label: string
  value?: number
  onChange: (value: number) => void
  onAddKeyframe?: (property: string, time: number, value: number) => void
  propertyId?: string
}

const rows = vi.hoisted(() => new Map<string, Row>())
vi.mock('@/ui/editor/kit', async (original) => {
  const Row = (row: Row) => {
    rows.set(row.label, row)
    return null
  }
  return {
    ...(await original<typeof import('@/ui/editor/kit')>()),
    ResettableSlider: Row,
    CheckRow: Row,
    PropertySlider: Row,
    SearchableSection: ({ children }: { children: ReactNode }) => children,
  }
})
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  SegmentedControl: ({ ariaLabel, onChange }: { ariaLabel: string; onChange: Row['onChange'] }) => {
    rows.set(ariaLabel, { label: ariaLabel, onChange })
    return null
  },
}))
vi.mock('@/ui/shell/store', async (original) => (await import('../testing')).readOnce(original))
vi.mock('@/ui/editor/state', async (original) => (await import('../testing')).standingAt(2, original))

/** A song and a film with its voice beside it, both chosen; what is said of the voice. */
function chosen(
  voice: Partial<TimelineClip>,
  song: Partial<TimelineClip> = {},
  { isGroup = false, shown = 'song', muted = true } = {},
) {
  const clips = [
    clip('song', 0, 8, { type: 'audio', mediaId: 's', ...song }),
    clip('film', 0, 8, { mediaId: 'm', audio: { muted } }),
    clip('voice', 0, 8, { type: 'audio', mediaId: 'm', ...voice }),
  ]
  const tracks = clips.map((one) => track(one.id, [one], { type: one.id === 'film' ? 'video' : 'audio' }))
  const linkedPairs = [{ videoClipId: 'film', audioClipId: 'voice', id1: 'film', id2: 'voice' }]
  const history = createEditorHistory({
    ...project(tracks, { linkedPairs }),
    selectedClipIds: ['song', 'film', 'voice'],
    selectedClipId: shown,
  })
  if (isGroup) history.dispatch({ type: 'GROUP_CLIPS', payload: { clipIds: ['song', 'film', 'voice'] } })
  const now = (id: string) => clipOf(history.getState(), id)
  const editor = { ...history, playhead: { getTime: () => 2 } } as never
  renderToStaticMarkup(
    <EditorContext value={editor}>
      <ClipContext value={{ clip: now(shown), applyEach: history.apply } as never}>
        <ClipTypeSection />
        <VolumeSection />
        <FadesSection />
        <AudioEffectsSections />
      </ClipContext>
    </EditorContext>,
  )
  return Object.assign(now, { undo: history.undo })
}

const effect = (...[id, values]: [Parameters<typeof withAudioEffect>[1], object]) => ({
  audio: withAudioEffect(undefined, id, values as never),
})

test.each<[string, number, Partial<TimelineClip>, object]>([
  [
    'Kompression',
    40,
    effect('voiceEnhance', { warmth: 50 }),
    { voiceEnhance: { warmth: 50, compression: 40 } },
  ],
  [
    '1 kHz',
    6,
    effect('parametricEQ', { bands: [{ frequency: 90, gain: 4, Q: 2 }] }),
    {
      parametricEQ: {
        bands: [
          { frequency: 90, gain: 4, Q: 2 },
          { frequency: 1000, gain: 6, Q: 1 },
        ],
      },
    },
  ],
])('%s of several sounds leaves each what it has besides', (label, value, voice, effects) => {
  const now = chosen(voice)
  rows.get(label)!.onChange(value)
  expect(now('voice').audio?.effects).toMatchObject(effects)
  expect(now('song').audio?.effects).toMatchObject({ [Object.keys(effects)[0]!]: { enabled: true } })
  expect(now('film').audio?.effects).toBeUndefined()
})

test('a fade of several sounds is heard of each, also where a cut had left little of the last one', () => {
  const now = chosen({ audio: { fadeIn: 3, fadeInCut: 2.5 } }, { audio: { fadeIn: 1, fadeInCut: 0 } })
  rows.get('Einblenden')!.onChange(2)
  for (const id of ['song', 'voice']) expect(now(id).audio).toMatchObject({ fadeIn: 2, fadeInCut: 0 })
})

test('the volume of several sounds changes where each is drawn, and is drawn of all', () => {
  const volume = [{ time: 0, value: 80, easing: 'linear' as const }]
  const now = chosen({ keyframes: { volume }, props: { volume: 100 } })
  rows.get('Lautstärke')!.onChange(30)
  expect(now('song').audio?.volume).toBe(30)
  expect(now('voice').keyframes?.volume).toMatchObject([{ value: 80 }, { time: 2, value: 30 }])
})

test('whoever turns the levelling of a song off and on levels no voice that was never measured', () => {
  const autoLevel = { enabled: true, measuredLUFS: -20, offsetDb: 6 }
  const now = chosen({}, effect('autoLevel', autoLevel))
  for (const isOn of [false, true]) rows.get('Ausgleich aktiv')!.onChange(isOn as never)
  expect(['song', 'voice'].map((id) => now(id).audio?.effects?.autoLevel)).toEqual([autoLevel, undefined])
})

test('a composition that is chosen with a sound stays as loud as it is', () => {
  const now = chosen({}, { type: 'precomp' }, { shown: 'film' })
  rows.get('Lautstärke')!.onChange(30)
  expect([now('song').audio, now('voice').audio?.volume]).toEqual([undefined, 30])
})

test('a drawn volume that follows the slider is one step back', () => {
  const volume = [{ time: 0, value: 80, easing: 'linear' as const }]
  const now = chosen({}, { keyframes: { volume } }, { isGroup: true })
  for (const level of [90, 110, 130]) rows.get('Lautstärke')!.onChange(level)
  now.undo()
  expect(now('song').keyframes?.volume).toEqual(volume)
})

test('a sound that is drawn beside another one keeps its own volume there', () => {
  const now = chosen({ audio: { volume: 40 }, props: { volume: 100 } })
  rows.get('Lautstärke')!.onAddKeyframe!('volume', 2, 100)
  expect(now('voice').keyframes?.volume).toMatchObject([{ time: 2, value: 40 }])
})

test('between two keyframes the volume is shown as it is heard, in a straight line', () => {
  const fade = [0, 8].map((time) => ({ time, value: 80 - 10 * time, easing: 'ease-in-out' as const }))
  chosen({}, { keyframes: { volume: fade } })
  expect(rows.get('Lautstärke')!.value).toBe(60)
})

test('of a group, the song alone becomes music', () => {
  const now = chosen({ essentialSoundType: 'dialogue' }, {}, { isGroup: true })
  rows.get('Audiotyp')!.onChange('music' as never)
  expect(['song', 'voice'].map((id) => now(id).essentialSoundType)).toEqual(['music', 'dialogue'])
})

test('what a picture of an interview is given reaches the recorder that is heard with it', () => {
  const now = chosen({ mediaId: 'recorder' }, {}, { isGroup: true, shown: 'film' })
  rows.get('Audiotyp')!.onChange('dialogue' as never)
  rows.get('Kompression')!.onChange(40)
  expect(now('voice')).toMatchObject({
    props: { isSpeech: true },
    audio: { effects: { voiceEnhance: { compression: 40 } } },
  })
  rows.get('Lautstärke')!.onChange(50)
  expect(['film', 'voice'].map((id) => now(id).audio?.volume)).toEqual([50, 100])
})

test('a camera and a recorder that are heard together are the same in the mix', () => {
  const now = chosen({ mediaId: 'recorder' }, {}, { isGroup: true, shown: 'film', muted: false })
  rows.get('Audiotyp')!.onChange('music' as never)
  expect(['film', 'voice'].map((id) => now(id).props?.isDuckable)).toEqual([true, true])
})
