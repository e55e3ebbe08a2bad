import { beforeEach, expect, test, vi } from 'vitest'
import { clip, project, track } from '@/common/editing/testing'
import { stubPageStorage } from '@/making/chat/storage/testing'
import type { RunnerArguments } from '@/making/runs'
import type { FollowedProject } from '@/making/world/projects'
import { filmTools } from '.'

beforeEach(() => void stubPageStorage())

const upright = { width: 1080, height: 1920 }

test.each([
  ['an empty project', 'Ein Video über Bananen, vertikal für TikTok', {}, [], '9:16'],
  ['an empty project that is upright', 'Ein Video über Bananen', upright, [], '9:16'],
  ['a project with clips', 'Ein Video über Bananen, vertikal für TikTok', {}, [clip('a', 0, 4)], '16:9'],
])('the assistant orders a film for %s: “%s”', async (_, prompt, shape, clips, ratioId) => {
  const state = project([track('v', clips)])
  Object.assign(state, { canvasSettings: { ...state.canvasSettings, width: 1920, height: 1080, ...shape } })
  const startChild = vi.fn(() => ({ finished: Promise.resolve({ outcome: 'done' }) }))
  const tools = await filmTools(
    { job: { chatId: 'c', prompt }, ctl: { startChild } } as unknown as RunnerArguments,
    { path: '/film', state: () => state, commit() {}, reload() {} } as unknown as FollowedProject,
    { footage: null, bringsVideos: false, startInNewProject: async () => ({ ok: false }) },
  )
  await tools.find(({ name }) => name === 'generate_video')!.run(null as never, { prompt: 'Bananen' })
  expect(startChild).toHaveBeenCalledWith(
    expect.objectContaining({ brief: expect.objectContaining({ ratioId }) }),
  )
})
