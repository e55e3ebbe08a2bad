import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { ClipContext } from '../panel/ClipContext'
import { ClipTypeSection } from './ClipTypeSection'
import { DuckingSection } from './DuckingSection'
import { VolumeSection } from './VolumeSections'

const open = vi.hoisted(() => ({ state: null as unknown }))
vi.mock('@/ui/editor/state', async (original) => ({
  ...(await original<typeof import('@/ui/editor/state')>()),
  useEditor: () => ({}),
  useDispatch: () => () => {},
  useLastingWork: () => null,
  usePlayheadTime: () => 0,
  useEditorSelector: (choose: (state: unknown) => unknown) => choose(open.state),
}))

test('of several chosen clips, the loudness of the one that the panel names is shown', () => {
  const [first, second] = [-20.4, -16.8].map((measuredLUFS, index) =>
    clip(`${index}`, 4 * index, 4, { type: 'audio', audio: { effects: { autoLevel: { measuredLUFS } } } }),
  )
  const state = project([track('t', [first!, second!], { type: 'audio' })])
  open.state = { ...state, selectedClipIds: [second!.id, first!.id] }
  const page = renderToStaticMarkup(
    <ClipContext value={{ clip: second } as never}>
      <ClipTypeSection />
    </ClipContext>,
  )
  expect(page).toContain('Gemessen -16.8 LUFS')
})

test('what a film with its sound beside it is in the mix, is said by that sound', () => {
  const film = clip('film', 0, 4, { type: 'video', mediaId: 'm', audio: { muted: true } })
  const props = { isSpeech: false, isDuckable: true }
  const sound = clip('sound', 0, 4, { type: 'audio', mediaId: 'm', essentialSoundType: 'music', props })
  const state = project([track('v', [film]), track('a', [sound], { type: 'audio' })], {
    linkedPairs: [{ videoClipId: 'film', audioClipId: 'sound', id1: 'film', id2: 'sound' }],
  })
  open.state = { ...state, selectedClipIds: [film.id] }
  const page = renderToStaticMarkup(
    <ClipContext value={{ clip: film } as never}>
      <ClipTypeSection />
      <DuckingSection />
    </ClipContext>,
  )
  expect(page).toMatch(/aria-(checked|pressed)="true"[^>]*>Musik/)
  expect(page).toContain('Absenkung')
})

test.each([
  ['', {}],
  ['„Rekorder“', { muted: false }],
])('a picture of an interview names what else is heard with it: %s', (names, audio) => {
  const film = clip('film', 0, 4, { type: 'video', mediaId: 'm', audio: { muted: true } })
  const sounds = ['Kamera', 'Rekorder'].map((title, i) =>
    clip(title, 0, 4, {
      type: 'audio',
      title,
      mediaId: i ? 'r' : 'm',
      audio: { muted: true, ...(i === 1 && audio) },
    }),
  )
  open.state = project(
    [track('v', [film]), ...sounds.map((one) => track(one.id, [one], { type: 'audio' }))],
    {
      linkedPairs: sounds.map(({ id }) => ({ videoClipId: 'film', audioClipId: id, id1: 'film', id2: id })),
    },
  )
  const page = renderToStaticMarkup(
    <ClipContext value={{ clip: film } as never}>
      <VolumeSection />
    </ClipContext>,
  )
  expect(/ist auch (.*) zu hören/.exec(page)?.[1] ?? '').toBe(names)
})
