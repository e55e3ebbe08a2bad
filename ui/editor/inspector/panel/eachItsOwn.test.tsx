import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { evaluateClipAnimation } from '@/common/animations'
import type { CaptionStyle } from '@/common/captions'
import { createEditorHistory } from '@/common/editing'
import { clip, clipOf, project, track } from '@/common/editing/testing'
import { SPLIT_LAYOUTS, splitLayoutProps } from '@/common/layout'
import type { ClipProps, TimelineClip } from '@/common/project'
import { meantWith } from '@/ui/editor/kit'
import { EditorContext } from '@/ui/editor/state'
import { PictureAnimationSection } from '../animation/TextAnimationSection'
import { BackgroundBlurSection } from '../picture/BackgroundBlurSection'
import { ClipRectSection } from '../picture/ClipRectSection'
import { CropSection } from '../picture/CropSection'
import { FitSection } from '../picture/FitSection'
import { MotionBlurSection } from '../picture/MotionBlurSection'
import { EnhanceSection } from '../picture/QualitySections'
import { RetouchSection } from '../picture/RetouchSection'
import { ShapePropertyRow } from '../shape/rows'
import { useClipSpeed } from '../speed/useClipSpeed'
import { CaptionSection } from '../text/CaptionSection'
import { ClipContext, createClipServices } from './ClipContext'
import { editorOfAll } from './forAll'

interface Field {
  ariaLabel: string
  max?: number
  onChange: (value: number) => void
}

const presses = vi.hoisted(() => new Map<string, (isOn?: boolean) => void>())
vi.mock('@/ui/shell/kit', async (original) => {
  const kit = await original<typeof import('@/ui/shell/kit')>()
  return {
    ...kit,
    Toggle: ({ ariaLabel, onChange }: { ariaLabel: string; onChange: (isOn: boolean) => void }) => {
      presses.set(ariaLabel, (isOn = true) => onChange(isOn))
      return null
    },
    Slider: ({ label, max, onChange }: { label: string; max: number; onChange: (value: number) => void }) => {
      presses.set(`${label} ganz auf`, () => onChange(max))
      return null
    },
    InlineNumberField: ({ ariaLabel, max = 0, onChange }: Field) => {
      presses.set(`${ariaLabel} ganz auf`, () => onChange(max))
      return null
    },
    SegmentedControl: ({ options, ...more }: Parameters<typeof kit.SegmentedControl>[0]) => {
      const { children } = kit.SegmentedControl({ options, ...more }).props
      for (const [i, { label }] of options.entries()) presses.set(`${label}`, children[i].props.onClick)
      return null
    },
  }
})
vi.mock('@/ui/shell/store', async (original) => (await import('../testing')).readOnce(original))
vi.mock('@/ui/editor/state', async (original) => (await import('../testing')).standingAt(1, original))
vi.mock('../animation/AnimationCard', () => ({
  CardFrame: ({ label, onClick }: { label: string; onClick: () => void }) => {
    presses.set(label, onClick)
    return null
  },
  AnimationCard: ({ preset, onClick }: { preset: { nameDe: string }; onClick: (preset: object) => void }) => {
    presses.set(preset.nameDe, () => onClick(preset))
    return null
  },
}))
vi.mock('../animation/playOnce', () => ({ playOnce: () => {} }))

function Slower() {
  const { change } = useClipSpeed()
  presses.set('Halbes Tempo', () => change({ rate: 0.5 }))
  return null
}

/** Two photos beside each other, both chosen, and one that follows. */
function photos(more: Partial<TimelineClip>, props: ClipProps = { scale: 40 }, both?: Partial<TimelineClip>) {
  const photo = (id: string, posX: number) =>
    clip(id, 0, 4, {
      type: 'image',
      mediaId: 'm',
      props: { ...props, posX },
      ...both,
      ...(id === 'B' && more),
    })
  const media = [
    { id: 'm', name: 'm', type: 'image', width: 1600, height: 1200 },
    { id: 'upright', name: 'u', type: 'image', width: 1080, height: 1920 },
  ] as never
  const film = project([track('v1', [photo('A', -480)]), track('v2', [photo('B', 480), clip('C', 4, 4)])], {
    media,
  })
  const history = createEditorHistory({ ...film, selectedClipIds: ['A', 'B'], selectedClipId: 'A' })
  const now = (id: string) => clipOf(history.getState(), id)
  const own = { ...history, playhead: { getTime: () => 1 } } as never
  const editor = editorOfAll(own, 'A')
  const meant = () => meantWith(history.getState(), now('A'))
  const services = createClipServices(own, now('A'), () => {}, { editor, meant })
  renderToStaticMarkup(
    <EditorContext value={editor}>
      <ClipContext value={services}>
        <ClipRectSection />
        <CropSection />
        <FitSection />
        <BackgroundBlurSection />
        <EnhanceSection />
        <MotionBlurSection />
        <RetouchSection />
        <PictureAnimationSection />
        <Slower />
        <ShapePropertyRow name="scaleX" />
        <CaptionSection />
      </ClipContext>
    </EditorContext>,
  )
  return now
}

test.each<[string, ClipProps, object[]]>([
  ['whole', {}, [{ x: 10 }, { x: 60 }]],
  ['cropped', { cropLeft: 30 }, [{ x: 19 }, { x: 69 }]],
  ['filling', { fitMode: 'cover' }, [{ y: 30 }, { y: 30 }]],
])('%s photos that are limited to their boxes together stay in sight', (_, props, boxes) => {
  const now = photos({}, { scale: 40, ...props })
  presses.get('Auf Box begrenzen')!()
  expect(['A', 'B'].map((id) => now(id).props?.clipRect)).toMatchObject(boxes)
})

test('a photo that is cropped with another one keeps something, also where its other side was cut away', () => {
  const now = photos({ props: { cropBottom: 60 } })
  presses.get('Oben: Wert ganz auf')!()
  expect(['A', 'B'].map((id) => now(id).props?.cropTop)).toEqual([99, 39])
})

test('photos get blurred edges together where only the shown one has them, each as blurred as it was', () => {
  const bgBlur = { enabled: false, intensity: 80 }
  const now = photos({ props: { bgBlur } }, { bgBlur: { enabled: true, intensity: 20 } })
  presses.get('Freie Ränder füllen')!()
  expect(['A', 'B'].map((id) => now(id).props?.bgBlur)).toEqual([
    { enabled: true, intensity: 20 },
    { enabled: true, intensity: 80 },
  ])
})

test.each<[string, (own: object) => ClipProps]>([
  ['Verbessern', (own) => ({ quality: { enhance: { intensity: 80, ...own } } })],
  ['Bewegte Bilder verwischen', (own) => ({ motionBlur: { strength: 150, ...own } })],
  ['Retuschieren', (own) => ({ fineTuning: { retouch: { face: { smoothing: 9 }, ...own } } })],
])('“%s” for several photos leaves what was set of one before', (name, tuned) => {
  const now = photos({ props: tuned({ enabled: false }) })
  presses.get(name)!()
  expect(now('B').props).toEqual(tuned({ enabled: true }))
})

test('a clip that moves gets a new value of several where the playhead stands', () => {
  const now = photos({ keyframes: { scaleX: [{ time: 0, value: 50, easing: 'linear' }] } })
  presses.get('Skalierung X ganz auf')!()
  expect(now('B').keyframes?.scaleX).toMatchObject([
    { value: 50 },
    { time: 1, value: now('A').props?.scaleX },
  ])
})

test('a way in that several clips get is seen in each, also where one came and went by another', () => {
  const now = photos({ duration: 1, animation: { combo: { presetId: 'combo-zoom', durationMs: 400 } } })
  presses.get('Einblenden')!()
  const [long, short] = ['A', 'B'].map((id) => now(id).animation)
  expect(short).toEqual({ in: { ...long?.in, durationMs: 333 } })
  expect(evaluateClipAnimation(short, 0, 0, 1).opacity).toBe(0)
})

test.each(['Keine', 'Ganz'])('“%s” changes nothing of photos without an animation that are whole', (name) => {
  const now = photos({})
  const before = now('B')
  presses.get(name)!()
  expect(now('B')).toBe(before)
})

test('a title that is chosen with a photo keeps its own animation when that gets one', () => {
  const animation = { in: { presetId: 'typewriter', durationMs: 900 } }
  const now = photos({ type: 'text', animation })
  presses.get('Einblenden')!()
  expect([now('A').animation?.in?.presetId, now('B').animation]).toEqual([expect.any(String), animation])
})

const right = SPLIT_LAYOUTS.find(({ id }) => id === 'split-right')!

test.each<[string, ClipProps]>([
  ['fills its half', splitLayoutProps(right, { width: 1920, height: 1080 }, { width: 607.5, height: 1080 })],
  ['lies cropped in a corner', { scale: 30, posX: 700, posY: 330, cropTop: 40 }],
])('an upright photo that %s stays as it is when another one is to fill the frame', (_, props) => {
  const now = photos({ mediaId: 'upright', props }, { scale: 120 })
  presses.get('Ausfüllen')!()
  expect(now('A').props?.fitMode).toBe('cover')
  expect(now('B').props).toEqual(props)
})

test('a photo fills the frame with another one that does so already', () => {
  const now = photos({ props: {} }, { fitMode: 'cover' })
  presses.get('Ausfüllen')!()
  expect(['A', 'B'].map((id) => now(id).props?.fitMode)).toEqual(['cover', 'cover'])
})

test('a subtitle stands at the top with another one that does so already', () => {
  const said = (style?: CaptionStyle) => ({ type: 'text', captionData: { text: 'Moin', style } }) as const
  const now = photos(said(), {}, said({ position: 'top' }))
  presses.get('Oben')!()
  expect(['A', 'B'].map((id) => now(id).captionData?.style?.position)).toEqual(['top', 'top'])
})

test('the words of subtitles are lit when they are spoken, also once that was switched off and on again', () => {
  const words = [{ text: 'Moin', start: 1.5, end: 2 }]
  const now = photos({}, {}, { type: 'text', captionData: { text: 'Moin', words } })
  const light = presses.get('Gesprochenes Wort hervorheben')!
  light(false)
  expect(now('B').captionData?.style?.isLit).toBe(false)
  light()
  expect(now('B').captionData).toMatchObject({ words, style: { isLit: true } })
})

test('clips on two tracks that are slowed down together cover nothing that follows on either', () => {
  vi.useFakeTimers()
  const now = photos({ type: 'video' })
  presses.get('Halbes Tempo')!()
  vi.runAllTimers()
  vi.useRealTimers()
  expect([now('B').duration, now('C').start]).toEqual([8, 8])
})

test('a composition without pictures offers nothing that would fit these into the frame', () => {
  presses.clear()
  photos({}, {}, { type: 'precomp', compositionId: 'titles' })
  expect([presses.has('Horizontal spiegeln'), presses.has('Ausfüllen')]).toEqual([true, false])
})
