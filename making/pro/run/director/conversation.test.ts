/*
 * Plays whole conversations between the director and the analysis without network or real videos.
 * Each test scripts the director's moves, and the fakes note which looks were taken and what the
 * director was told about them. The expectations then cover looks taken ahead, the limit on
 * looking, sharp sections with their fallback, and a stop.
 */
import { expect, test, vi } from 'vitest'
import { isCancel } from '@/making/model'
import { fakeRun } from '../testing'
import { type DirectorMove, runDirector } from '.'

vi.spyOn(console, 'warn').mockImplementation(() => {})

const file = (name: string) => ({ path: `/v/${name}`, name })
const vdm2 = { only: ['shots'] }
const lookAt = (video: 'reference' | 'target', more: Partial<DirectorMove> = {}): DirectorMove => ({
  move: 'look',
  video,
  look: 'quick',
  vdm2,
  ...more,
})

/** A director who wants these things one after another, and a pair of eyes that notes what it saw. */
function film(
  moves: DirectorMove[],
  { ahead, referenceS = 600 }: { ahead?: DirectorMove; referenceS?: number } = {},
) {
  const run = fakeRun()
  const seen: string[] = []
  const told: unknown[] = []
  // Each look is noted as the file name plus the keys of its order, which is what the tests tell
  // looks apart by. The cuts carry the running count, so that no two records are alike.
  const analyse = vi.fn(async ({ name = '' }, { order }: { order?: { vdm2?: object } | null }) => {
    seen.push(`${name} ${Object.keys(order?.vdm2 ?? {}).join()}`)
    const record = { stages: { shots: { cuts: [seen.length] } } }
    return { analysisBlob: new Blob([JSON.stringify(record)]), reportBlob: null, record }
  })
  // A probe asks for the look to take ahead and is kept out of the told list. Once the script is
  // used up, the director asks for the reference again and again, so a test has to end its moves
  // with plan or done unless it wants that.
  const step = vi.fn(async (body: { probe?: true; look: { record?: unknown } | null }) => {
    if (body.probe) return ahead ?? { move: 'done' }
    told.push(body.look)
    return moves.shift() ?? lookAt('reference')
  })
  // Sections that start after 100 s fail to load, which gives the tests one stretch that works and
  // one that does not.
  const loadSection = vi.fn(async (_url: string, { startS }: { startS: number }) => {
    if (startS > 100) throw new Error('gesperrt')
    return { path: `/part-${startS}` }
  })
  const deps = { analyse, step, loadSection, durationOf: async () => referenceS }
  const done = runDirector({
    chat: run.chat,
    reference: file('r.mp4'),
    targets: [file('a.mp4')],
    sourceUrls: { reference: 'https://film.example', targets: [null] },
    prompt: 'Schneide',
    deps: deps as never,
  })
  return { ...run, done, seen, told, loadSection }
}

test('a target is looked at while the reference still is, and only once', async () => {
  const ahead = lookAt('target', { index: 0, wants: ['words'] })
  // The same look comes back with its open fields set to null, and must still be recognised as the
  // one already taken ahead.
  const open = { wants: null, windows: null, say: null, use: null } as object
  const { done, seen, told } = film(
    [lookAt('reference', open), { ...ahead, ...open, wants: ['words'] }, { move: 'plan', prompt: 'Los' }],
    { ahead },
  )
  const { move, results } = await done
  expect(move.prompt).toBe('Los')
  // Its beginning and end are seen beside everything else.
  expect(seen.filter((name) => name.startsWith('a.mp4'))).toHaveLength(1)
  // The director gets the record of the early look as the answer to its later request.
  expect(told.at(-1)).toMatchObject({ video: 'target', record: { stages: {} } })
  expect(results.targets[0]).toBeTruthy()
})

test('a director that never stops looking is taken at its word after twenty looks', async () => {
  const { done, lines } = film([])
  // The run's own prompt stands in, since this director never gave one.
  expect((await done).move).toMatchObject({ move: 'plan', prompt: 'Schneide' })
  expect(lines()).toContainEqual(expect.stringContaining('20-mal hingesehen'))
})

test('stretches come sharp from the net; one that does not is seen in the file', async () => {
  const sharp = lookAt('reference', {
    look: 'detail',
    quality: 'high',
    windows: [
      [10, 20],
      [300, 310],
    ],
  })
  const { done, seen, lines } = film([sharp, { move: 'done' }])
  await done
  // The stretch from 10 s is loaded as its own file, so its order carries a time offset. The one
  // from 300 s fails and is looked at in the whole reference, where no offset is needed.
  expect(seen).toEqual(['r.mp4 10.0-20.0 only,timeOffset_s', 'r.mp4 only'])
  expect(lines()).toContainEqual(expect.stringMatching(/300–310 s\) nicht geladen: gesperrt/))
})

test('a stop ends the conversation', async () => {
  const { done, cancel } = film([])
  // The stop comes right after the start, while the conversation is still under way, and must
  // reject with an error that isCancel recognises.
  cancel()
  await expect(done).rejects.toSatisfy(isCancel)
})
