import { expect, test, vi } from 'vitest'
import type { ChatMessage } from '@/making/chat/messages'
import { matchRunByPlan } from '@/making/pro'
import { backfillSaveRefs, resolveSaveRef } from './older'

vi.mock('@/making/pro', () => ({ matchRunByPlan: vi.fn(), findLatestProRun: vi.fn() }))

const video = (slot: 'reference' | 'target', fileName: string) => ({
  slot,
  fileName,
  sourcePath: `/v/${fileName}`,
})
const step = (eventName: string, text = '') => ({ id: eventName, role: 'pro_step', eventName, text })
const request = {
  id: 'u',
  role: 'user',
  text: 'Kürzer',
  attachments: [video('reference', 'r.mp4'), video('target', 'a.mp4'), video('target', 'b.mp4')],
}
const refsOf = (...messages: object[]) =>
  backfillSaveRefs(messages as ChatMessage[]).map((message) => 'saveRef' in message && message.saveRef)

test('steps of older chats can be saved once their run is known', () => {
  const film = { id: 'f', role: 'pro_video', proRequestId: 'run-12345', outputPath: '/film.mp4' }
  const steps = [step('target_analyzed'), step('target_analyzed'), step('editing_plan', 'Plan')]
  const [, first, second, plan] = refsOf(request, ...steps, film)
  expect(first).toMatchObject({ requestId: 'run-12345', part: 'target', videoPath: '/v/a.mp4' })
  expect(second).toMatchObject({ part: 'target-2', fileName: 'b.mp4' })
  expect(plan).toMatchObject({ kind: 'editing_plan', prompt: 'Kürzer', outputPath: '/film.mp4' })
})

test('a plan for people’s own videos keeps them, with a reference beside them or not', () => {
  const own = { ...request, attachments: [video('target', 'a.mp4'), video('target', 'b.mp4')] }
  const film = { id: 'f', role: 'pro_video', proRequestId: 'run-12345' }
  const later = { id: 'v', role: 'user', text: 'Noch kürzer' }
  const refs = refsOf(own, step('editing_plan', 'Plan'), film, later, step('editing_plan', 'Neu'), film)
  const plan = { referencePath: '/v/a.mp4', targetPaths: ['/v/a.mp4', '/v/b.mp4'] }
  expect([refs[1], refs[4]]).toMatchObject([plan, plan])
})

test('a run that left no film is found by its plan or its file, else nothing is offered', () => {
  const [, target, plan] = refsOf(request, step('target_analyzed'), step('editing_plan', 'Plan'))
  const lookupByPlan = { file: 'a.mp4', planText: 'Plan' }
  expect(target).toMatchObject({ requestId: null, lookupByPlan, lookupByFile: 'a.mp4' })
  expect(plan).toMatchObject({ requestId: null, lookupByPlan })
  expect(refsOf(request, step('reference_analyzed'))[1]).toBe(false)
  const saved = { ...step('editing_plan'), saveRef: { kind: 'editing_plan', requestId: 'a' } }
  const made = { id: 'f', role: 'pro_video', proRequestId: 'a', outputPath: '/film.mp4' }
  expect(refsOf(request, saved, made)[1]).toMatchObject({ requestId: 'a', outputPath: '/film.mp4' })
  const known = [
    { ...step('editing_plan'), saveRef: { kind: 'target_analysis' } },
  ] as unknown as ChatMessage[]
  expect(backfillSaveRefs(known)).toBe(known)
})

test('a plan can be saved once the gateway is back, which is asked no more after that', async () => {
  const [, plan] = refsOf(request, step('editing_plan', 'Plan'))
  const ask = vi.mocked(matchRunByPlan)
  ask.mockResolvedValueOnce(null).mockResolvedValueOnce({ request_id: 'run-12345' })
  const found = []
  for (let i = 0; i < 3; i++) found.push(plan && (await resolveSaveRef(plan))?.requestId)
  expect(found).toEqual([undefined, 'run-12345', 'run-12345'])
  expect(ask).toHaveBeenCalledTimes(2)
})
