/*
 * Puts one clip into an editor history, changes the film's format and checks where a moving title
 * or bar ends up. `film` returns closures that read and change the clip through that same history,
 * so each step of a test builds on the one before. The tests leave the wide format and come back
 * to it, comparing the visible share, the props or the keyframes.
 */
import { expect, test } from 'vitest'
import { createEditorHistory } from '@/common/editing'
import { ASPECT_RATIOS } from '@/common/geometry'
import { keyframeValueAt } from '@/common/keyframes'
import { type ClipProps, canvasOf, emptyTrack, findClip, type TimelineClip } from '@/common/project'
import { titleWidth } from '@/common/titles'
import { changeFormat } from './format'

const LINE = 'Ein Sommer am Meer, mit allen, die da waren'

type Ways = Partial<Record<'posX' | 'posY' | 'scale' | 'shape.width', number[]>>

function film(props: ClipProps, ways: Ways, type = 'text') {
  // The index of a value is its time in seconds: `[-1900, 0]` becomes keyframes at 0 and 1, and
  // nothing is set for the rest of the five seconds.
  const keyframes = Object.fromEntries(
    Object.entries(ways).map(([name, values]) => [name, values.map((value, time) => ({ time, value }))]),
  )
  const clip = { id: 't', type, start: 0, duration: 5, props: { fontSize: 72, ...props }, keyframes }
  const tracks = [{ ...emptyTrack({ id: 'v', name: 'T', type: 'video' }), clips: [clip as TimelineClip] }]
  // The first history only lends its initial state, into which the track is put.
  const history = createEditorHistory({ ...createEditorHistory().getState(), tracks })
  // Looks the clip up anew on each call, so that a reading after a change isn't taken from an
  // earlier state.
  const now = () => findClip(history.getState().tracks, 't')!.clip
  return {
    now,
    // The id must be in ASPECT_RATIOS: the `!` checks nothing at run time, and an unknown id would
    // pass undefined on.
    become: (id: string) => changeFormat(history as never, ASPECT_RATIOS.find((ratio) => ratio.id === id)!),
    write: (text: string) =>
      history.dispatch({ type: 'UPDATE_CLIP_PROPS', payload: { clipId: 't', props: { text } } }),
    put: (name: keyof Ways, values: number[]) =>
      history.dispatch({
        type: 'SET_KEYFRAMES',
        payload: { clipId: 't', property: name, keyframes: values.map((value, time) => ({ time, value })) },
      }),
    /** How much of it is in the frame at each second, in percent. */
    seen: () =>
      [0, 1].map((time) => {
        const clip = now()
        const at = (name: keyof Ways, initial: number) =>
          Number(keyframeValueAt(clip.keyframes, name, time, clip.props?.[name] ?? initial))
        // The width depends on the scale, so the scale of this second replaces the one in the
        // props before measuring.
        const width = titleWidth({ ...clip, props: { ...clip.props, scale: at('scale', 100) } })
        const x = at('posX', 0)
        const side = canvasOf(history.getState()).width / 2
        // Positions count from the middle of the frame, so this is the overlap of title and frame.
        // With a side of 960, a title 600 wide at 800 spans 500 to 1100 and shows 960 - 500 = 460,
        // or 77 percent. At -1900 the result is negative, which the next line turns into 0.
        const shown = Math.min(side, x + width / 2) - Math.max(-side, x - width / 2)
        return Math.round((100 * Math.max(0, shown)) / width)
      }),
  }
}

type Film = ReturnType<typeof film>

test.each<[string, ClipProps, Ways, number[]]>([
  ['slides in from the side', { text: LINE }, { posX: [-1900, 0] }, [0, 100]],
  ['rises', { text: LINE, posX: -50 }, { posY: [700, 300] }, [100, 100]],
  ['grows', { text: LINE }, { scale: [50, 105] }, [100, 100]],
  [
    'of one long word grows',
    { text: 'Donaudampfschifffahrtsgesellschaft' },
    { scale: [50, 100] },
    [100, 100],
  ],
  ['goes from one side to the other', { text: 'Am Meer' }, { posX: [-750, 750] }, [100, 100]],
])('a title that %s is whole in an upright film, and as before in the wide one', (_, props, ways, seen) => {
  const title = film(props, ways)
  // `narrowed` is left out of the comparison, so it may differ after the way back.
  const { narrowed: __, ...own } = title.now().props!
  const { keyframes } = title.now()
  expect(title.seen()).toEqual(seen)
  // The formats follow each other without a return to the wide one, so each starts from the result
  // of the last.
  for (const id of ['9:16', '1:1', '4:5']) {
    title.become(id)
    expect(title.seen()).toEqual(seen)
  }
  title.become('16:9')
  expect(title.now().props).toMatchObject(own)
  expect(title.now().keyframes).toEqual(keyframes)
})

test('what was changed of its way in the upright film is so there alone', () => {
  const title = film({ text: 'Am Meer' }, { posY: [700, 300] })
  title.become('9:16')
  title.put('posY', [0, 960])
  const way = () => title.now().keyframes!.posY!.map(({ value }) => value)
  title.become('16:9')
  expect(way()).toEqual([700, 300])
  title.become('9:16')
  expect(way()).toEqual([0, 960])
})

test('a bar that grows over all of the frame does so in each format', () => {
  const shape = { shapeType: 'rectangle', width: 1920, height: 200 }
  const bar = film({ shape } as ClipProps, { 'shape.width': [0, 1920] }, 'shape')
  const end = () => bar.now().keyframes!['shape.width']!.at(-1)!.value
  bar.become('9:16')
  expect(end()).toBe(1080)
  bar.become('16:9')
  expect(end()).toBe(1920)
})

test('a bar that comes in from outside does so in each format', () => {
  const shape = { shapeType: 'rectangle', width: 1920, height: 200 }
  // The right edge starts at -1920 + 960 = -960, just touching the frame. For a bar as wide as a
  // frame of 1080 that place is -1080.
  const bar = film({ shape } as ClipProps, { posX: [-1920, 0] }, 'shape')
  const begin = () => bar.now().keyframes!.posX![0]!.value
  bar.become('9:16')
  expect(begin()).toBe(-1080)
  bar.become('16:9')
  expect(begin()).toBe(-1920)
})

test.each<[string, Ways]>([
  ['stands', {}],
  ['slides in', { posX: [-1400, -600] }],
])(
  'a name that %s at the left and is corrected in an upright film does so in the wide one, too',
  (_, ways) => {
    // Two separate histories with the same start: one is corrected while upright, the other never
    // leaves the wide format and gives the expected result.
    const [upright, wide] = [1, 2].map(() => film({ text: 'Anna Müller', posX: -600 }, ways)) as [Film, Film]
    upright.become('9:16')
    for (const one of [upright, wide]) one.write('Anna Müller-Lüdenscheidt, Bürgermeisterin')
    upright.become('16:9')
    const placeOf = (one: Film) => [
      Math.round(one.now().props!.posX!),
      one.now().props!.textWidth,
      one.now().keyframes?.posX,
    ]
    expect(placeOf(upright)).toEqual(placeOf(wide))
  },
)
