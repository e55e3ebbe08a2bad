import { expect, test, vi } from 'vitest'
import { acquireRunLane } from '@/making/generation'
import { isCancel } from '@/making/model'
import { type Cost, type RunOptions, runSteps, type Step } from '.'

interface Film {
  clips: number
  wanted: number
  reviewed?: boolean
}
type FilmStep = Step<Film>

const usd = (price: number): Cost[] => [{ what: 'Clips', provider: 'Dienst', usd: price }]

function film(steps: FilmStep[], more: Partial<RunOptions<Film, null>> = {}) {
  const stop = new AbortController()
  const saved: Film[] = []
  const asked: number[] = []
  const run = runSteps<Film, null>({
    steps,
    state: { clips: 0, wanted: 4 },
    world: null,
    signal: stop.signal,
    save: async (state) => saved.push(state),
    async approve(costs) {
      asked.push(costs.reduce((sum, cost) => sum + cost.usd, 0))
      return true
    },
    ...more,
  })
  return { run, stop, saved, asked }
}

const clips: FilmStep = {
  id: 'clips',
  label: () => 'Clips',
  cost: ({ clips, wanted }) => usd((wanted - clips) * 0.5),
  async run(_, __, { state, keep }) {
    while (state().clips < state().wanted) await keep(({ clips }) => ({ clips: clips + 1 }))
    return {}
  },
}

test('costs are asked for once, and again only when they have grown', async () => {
  const more: FilmStep = { id: 'more', label: () => 'Mehr', run: async () => ({ wanted: 10 }) }
  const same = film([{ ...more, run: async () => ({ wanted: 3 }) }, clips])
  await same.run
  expect(same.asked).toEqual([2])
  const grown = film([more, clips])
  await grown.run
  expect(grown.asked).toEqual([2, 5])
  const refused = film([clips], { approve: async () => false })
  expect(await refused.run).toMatchObject({ declined: true, state: { clips: 0 } })
})

test('what nobody has ordered begins only after a yes, also where it costs nothing', async () => {
  const free: FilmStep = { id: 'free', label: () => 'Frei', run: async () => ({ clips: 4 }) }
  let isAgreed = false
  const mustAsk = () => !isAgreed
  const approve = async () => (isAgreed = true)
  expect(await film([free, clips], { mustAsk, approve }).run).toMatchObject({ state: { clips: 4 } })
  const refused = film([free], { mustAsk: () => true, approve: async () => false })
  expect(await refused.run).toMatchObject({ declined: true, state: { clips: 0 } })
})

test('what is finished of a long step is written at once', async () => {
  const { run, saved } = film([clips])
  await run
  expect(saved.map((state) => state.clips)).toEqual(expect.arrayContaining([1, 2, 3, 4]))
})

test('a step that hears no stop is left after two seconds', async () => {
  vi.useFakeTimers()
  const { run, stop } = film([{ id: 'deaf', label: () => '', run: () => new Promise(() => {}) }])
  const ended = run.catch((error: unknown) => error)
  await vi.advanceTimersByTimeAsync(10)
  stop.abort()
  await vi.advanceTimersByTimeAsync(2500)
  expect(isCancel(await ended)).toBe(true)
  vi.useRealTimers()
})

test('while one run waits for the user, another one works', async () => {
  let answer!: (value: boolean) => void
  const asks: FilmStep = {
    id: 'review',
    label: () => 'Prüfen',
    run: async (_, __, { waitForUser }) => ({
      reviewed: await waitForUser(() => new Promise<boolean>((resolve) => (answer = resolve))),
    }),
  }
  const queue: number[] = []
  const free = { ...clips, cost: undefined }
  const first = film([asks, free], { enterLane: acquireRunLane })
  const second = film([free], {
    enterLane: acquireRunLane,
    onQueue: (ahead) => queue.push(ahead),
  })
  expect((await second.run).state.clips).toBe(4)
  expect(queue).toEqual([1, 0])
  answer(true)
  expect((await first.run).state).toMatchObject({ reviewed: true, clips: 4 })
})

test('a review may have earlier steps done again', async () => {
  const order: string[] = []
  const noting = (id: string, run: FilmStep['run'] = async () => ({})): FilmStep => ({
    id,
    label: () => id,
    run(state, world, ctl) {
      order.push(id)
      return run(state, world, ctl)
    },
  })
  const review = noting('review', async ({ reviewed }, _, { goBackTo }) => {
    if (!reviewed) goBackTo('sheets')
    return { reviewed: true }
  })
  await film([noting('script'), noting('sheets'), review, noting('film')]).run
  expect(order).toEqual(['script', 'sheets', 'review', 'sheets', 'review', 'film'])
})
