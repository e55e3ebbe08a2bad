import { expect, test, vi } from 'vitest'
import type { SavedItem } from '../../saved'
import { listSavedTool, startFromSavedTool } from '.'

const saved = (fields: Partial<SavedItem>): SavedItem =>
  ({ name: '', createdAt: '2026-12-24T10:00:00Z', source: {}, files: [], ...fields }) as SavedItem
const ITEMS = [
  saved({
    id: 'plan',
    kind: 'editing_plan',
    name: 'Reise',
    files: [
      { role: 'reference_video', path: '/r.mp4' },
      { role: 'target_video', path: '/t.mp4' },
    ],
  }),
  saved({ id: 'styled', kind: 'editing_plan', files: [{ role: 'target_video', path: '/t.mp4' }] }),
  saved({
    id: 'sea',
    kind: 'target_analysis',
    name: 'Ziel: Meer',
    source: { prompt: 'Wale zeigen' },
    files: [{ role: 'video', path: '/m.mp4', fileName: 'Meer.mp4' }],
  }),
]
const list = async () => ITEMS
const call = (tool: ReturnType<typeof listSavedTool>, input: object) => tool.run({} as never, input as never)

test('saved items are found by one of their words; all are told when none fits', async () => {
  const ids = async (input: object) =>
    ((await call(listSavedTool(list), input)) as { items: { id: string }[] }).items.map(({ id }) => id)
  expect(await ids({ query: 'die WALE bitte' })).toEqual(['sea'])
  expect(await ids({ kind: 'editing_plan' })).toEqual(['plan', 'styled'])
  for (const missed of [{ query: 'Berge' }, { kind: 'editing_style' }])
    expect(await ids(missed)).toEqual(['plan', 'styled', 'sea'])
})

function use(input: object, own: string[] = [], isWanted = true) {
  const startInNewProject = vi.fn(async () => ({ ok: true, projectName: 'Neu', chatId: 'c' }))
  const ownTargets = () => own.map((sourcePath) => ({ fileName: 'eigen', sourcePath }))
  const tool = startFromSavedTool({
    request: 'Nochmal',
    isAgreed: async () => isWanted,
    ownTargets,
    startInNewProject,
    list,
  })
  return { answer: Promise.resolve(call(tool, input)), startInNewProject }
}

test('a plan is applied again to its own videos, or lends its style to others', async () => {
  const again = use({ reference_plan_id: 'plan' })
  expect(await again.answer).toMatchObject({ what: expect.stringContaining('applied again') })
  expect(again.startInNewProject).toHaveBeenCalledWith({
    prompt: 'Nochmal',
    name: '',
    clips: {
      reference: expect.objectContaining({ sourcePath: '/r.mp4' }),
      targets: [expect.objectContaining({ sourcePath: '/t.mp4' })],
    },
  })
  const other = use({ reference_plan_id: 'plan', target_from_chat: true }, ['/eigen.mp4'])
  expect(await other.answer).toMatchObject({ what: expect.stringContaining('style of the saved plan') })
})

test('a plan that followed a style is applied again, too, but has no example for other videos', async () => {
  const again = use({ reference_plan_id: 'styled' })
  expect(await again.answer).toMatchObject({ what: expect.stringContaining('applied again') })
  const own = expect.objectContaining({ sourcePath: '/t.mp4' })
  expect(again.startInNewProject).toHaveBeenCalledWith(
    expect.objectContaining({ clips: { reference: own, targets: [own] } }),
  )
  const other = use({ reference_plan_id: 'styled', target_from_chat: true }, ['/eigen.mp4'])
  await expect(other.answer).rejects.toThrow('no video stored')
})

test('what the user was asked about and does not want starts nothing', async () => {
  const { answer, startInNewProject } = use({ reference_plan_id: 'plan' }, [], false)
  await expect(answer).rejects.toThrow('does not want a new cut')
  expect(startInNewProject).not.toHaveBeenCalled()
})

test.each([
  [{}, 'pass reference_analysis_id or'],
  [{ reference_plan_id: 'sea' }, 'sea is a target_analysis, not an editing_plan'],
  [{ reference_analysis_id: 'gone' }, 'no saved item with id gone'],
  [{ reference_analysis_id: 'sea' }, 'no target'],
  [{ reference_analysis_id: 'sea', target_analysis_ids: ['plan'] }, 'no saved analysis with id plan'],
])('%o starts nothing', async (input, reason) => {
  const { answer, startInNewProject } = use(input)
  await expect(answer).rejects.toThrow(reason)
  expect(startInNewProject).not.toHaveBeenCalled()
})
