import { expect, test } from 'vitest'
import type { DuzRecipe } from '@/common/recipe'
import { type EditedProject, leftOutOf, recipeToEditorState, serializeRecipe } from '.'

const recipe: DuzRecipe = {
  version: 3,
  render_settings: { width: 1080, height: 1920, grain: 0.2 },
  timeline: { total_duration: 7.5, tempo: 90 },
  source_files: [
    { id: 's1', filename: 'meer.mp4', duration: 30, checksum: 'ab' },
    { id: 's2', filename: 'berg.mp4', duration: 12 },
  ],
  segments: [
    {
      id: 'g1',
      source_file: 's1',
      start_time: 0,
      end_time: 4,
      source_start_time: 2.5,
      source_end_time: 10.5,
      speed: { rate: 2, ramp: 'none' },
      transition_out: null,
      effects: [{ name: 'warm' }],
      mood: 'ruhig',
    },
    {
      id: 'g2',
      source_file: 's2',
      start_time: 4,
      end_time: 7.5,
      source_start_time: 1,
      source_end_time: 4.5,
      speed: { rate: 1 },
      effects: [],
    },
  ],
  text_overlays: [
    { content: 'Am Meer', start_time: 0, end_time: 2, style: { size: 7 }, layer: 4 },
    {
      id: 'c1',
      kind: 'caption',
      group_id: 'rede',
      content: 'Heute ist das Meer ganz ruhig.',
      start_time: 0.5,
      end_time: 3.25,
      props: { text: 'Heute ist das Meer ganz ruhig.', words: [1, 2] },
      speaker: 'Ada',
    },
  ],
}

const open = (): EditedProject => ({ ...recipeToEditorState({ recipe }), sourceFileByMediaId: {} })

test('a recipe that nobody changed comes back with everything in it', () => {
  expect(serializeRecipe(open())).toEqual(recipe)
})

test('what was changed in the editor is what the backend cuts', () => {
  const project = open()
  const [cut, captions] = project.tracks
  const [first, second] = cut!.clips
  // A second of the timeline off its head, which shows two of the source; the other one is cut in two.
  cut!.clips = [
    { ...first!, duration: 3, inPoint: 4.5 },
    { ...second!, start: 3, duration: 1.5, outPoint: 2.5 },
    { ...second!, id: 'new', start: 4.5, duration: 2, inPoint: 2.5 },
  ]
  captions!.clips[0]!.props = { ...captions!.clips[0]!.props, text: 'Stille.' }
  const { segments, text_overlays, timeline } = serializeRecipe(project)
  expect(segments).toMatchObject([
    {
      id: 'g1',
      source_start_time: 4.5,
      source_end_time: 10.5,
      end_time: 3,
      mood: 'ruhig',
      speed: { rate: 2 },
    },
    { id: 'g2', source_start_time: 1, source_end_time: 2.5 },
    { id: 'new', source_file: 's2', source_start_time: 2.5, source_end_time: 4.5, start_time: 4.5 },
  ])
  expect(text_overlays![1]).toMatchObject({
    content: 'Stille.',
    speaker: 'Ada',
    props: { text: 'Stille.', words: [1, 2] },
  })
  expect(timeline).toEqual({ total_duration: 6.5, tempo: 90 })
})

test('media have ids of their own here; null is the only source', () => {
  const project = open()
  project.tracks[0]!.clips = [{ ...project.tracks[0]!.clips[0]!, mediaId: 'm1' }]
  expect(serializeRecipe({ ...project, sourceFileByMediaId: { m1: null } }).segments).toMatchObject([
    { source_file: null },
  ])
})

test('another file in the place of one that the backend has is none of its sources', () => {
  const project = open()
  const media = project.media.map((item) => ({ ...item, size: 7 }))
  const cut = (size: number) => ({ ...project, media, sizeByMediaId: { s1: size, s2: 7 } })
  expect(leftOutOf(cut(7))).toEqual([])
  expect(leftOutOf(cut(8))).toEqual(['Video „meer.mp4“'])
  expect(serializeRecipe(cut(8)).segments!.map(({ id }) => id)).toEqual(['g2'])
})

test('what the backend doesn’t have is named, and never sent as a source', () => {
  const project = open()
  const clip = { start: 8, duration: 2, type: 'video' as const }
  project.tracks[0]!.clips.push({ ...clip, id: 'x', mediaId: 'own' }, { ...clip, id: 'y', mediaId: 'own' })
  project.tracks.at(-1)!.clips.push({ ...clip, id: 'z', type: 'audio', mediaId: 'song' })
  const media = [
    { id: 'own', name: 'Hund.mp4', type: 'video' as const },
    { id: 'song', name: 'Lied.mp3', type: 'audio' as const },
  ]
  expect(leftOutOf(open())).toEqual([])
  expect(leftOutOf({ ...project, media })).toEqual(['Video „Hund.mp4“', 'Audio „Lied.mp3“'])
  const heart = { ...clip, id: 's', type: 'sticker' as const, title: 'Herz' }
  const sparks = { ...clip, id: 'e', type: 'effect' as const, title: 'Funken' }
  const stickers = [heart, { ...heart, title: 'Aus', disabled: true }]
  const tracks = [
    ...project.tracks,
    { id: 'st', name: 'Sticker', type: 'sticker' as const, clips: stickers },
    { id: 'ov', name: 'Overlay', type: 'overlay' as const, clips: [sparks] },
  ]
  project.tracks[0]!.clips[0]!.isFreezeFrame = true
  expect(leftOutOf({ ...project, tracks, media }).slice(2)).toEqual([
    'Sticker „Herz“',
    'Overlay „Funken“',
    expect.stringMatching(/^Tempoverlauf von Video/),
  ])
  expect(serializeRecipe(project).segments!.map(({ id }) => id)).toEqual(['g1', 'g2'])
})

test.each([
  [{ props: { volume: 80, opacity: 100 } }, []],
  [{ props: { volume: 0 } }, ['Stummschaltung von Video „meer.mp4“']],
  [{ props: { saturation: 0 } }, ['Gestaltung von Video „meer.mp4“']],
  // Tried, and switched off again.
  [
    { props: { motionBlur: { enabled: false, strength: 100 }, quality: { enhance: { enabled: false } } } },
    [],
  ],
  [{ props: { simpleColor: { adjust: { light: { exposure: 0 } }, hsl: { active: 'blau' } } } }, []],
  [{ props: { scale: 150 } }, ['Gestaltung von Video „meer.mp4“']],
  [{ isReversed: true, reversedMediaPath: '/r.mp4' }, ['Tempoverlauf von Video „meer.mp4“']],
])('of a clip with %j the backend leaves out %j', (change, missing) => {
  const project = open()
  Object.assign(project.tracks[0]!.clips[0]!, change)
  expect(leftOutOf(project)).toEqual(missing)
})

test('a film is sent as it is seen here: no colour as a source, nothing that is switched off, titles as they are written', () => {
  const project = open()
  const [cut, , titles] = project.tracks
  const clip = { start: 8, duration: 2, keyframes: {} }
  cut!.clips.push({ ...clip, id: 'red', type: 'solid', title: 'Rot' })
  cut!.clips[1] = { ...cut!.clips[1]!, disabled: true }
  const [title] = titles!.clips
  titles!.clips = [{ ...title!, props: { ...title!.props, text: 'Im Gebirge', color: '#ff0000' } }]
  const { segments, text_overlays } = serializeRecipe(project)
  expect(segments!.map(({ id }) => id)).toEqual(['g1'])
  expect(text_overlays![0]!.content).toBe('Im Gebirge')
  expect(leftOutOf(project)).toEqual([
    expect.stringContaining('„Rot“'),
    expect.stringMatching(/^Gestaltung von .*„Im Gebirge“/),
  ])
})

test('a picture over the middle of another one is cut in, and the sound below it is named', () => {
  const project = open()
  const [cut] = project.tracks
  const [sea, mountain] = cut!.clips
  const over = { ...cut!, id: 'over', clips: [{ ...mountain!, start: 1, duration: 2, outPoint: 3 }] }
  cut!.clips = [sea!]
  const edited = { ...project, tracks: [over, ...project.tracks] }
  const places = serializeRecipe(edited).segments!.map((segment) => [
    segment.source_file,
    segment.start_time,
    segment.end_time,
    segment.source_start_time,
    segment.source_end_time,
  ])
  expect(places).toEqual([
    ['s1', 0, 1, 2.5, 4.5],
    ['s2', 1, 3, 1, 3],
    ['s1', 3, 4, 8.5, 10.5],
  ])
  expect(leftOutOf(edited)).toEqual(['Ton von Video „meer.mp4“ unter anderen Bildern'])
})
