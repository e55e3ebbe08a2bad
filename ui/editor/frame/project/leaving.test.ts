/*
 * Runs `mayLeaveWork` against a real `ProjectSaver` whose state and disk are plain values, and
 * checks which question is asked in each situation. The confirm dialog is replaced by one that
 * notes its title and declines.
 */
import { beforeEach, expect, test, vi } from 'vitest'
import { stopLastingWork, workOn } from '@/ui/editor/state'
import { mayLeaveWork } from './leaving'
import { ProjectSaver } from './saver'

const questions: string[] = []
vi.mock('@/ui/editor/kit', async (kit) => ({
  ...(await kit<object>()),
  // `push` returns the new length, which is at least 1, so the negation gives false: the user
  // stays each time.
  askConfirm: async ({ title }: { title: string }) => !questions.push(title),
}))
vi.mock('../keys/focus', () => ({ leaveField() {} }))
beforeEach(() => void questions.splice(0))

test.each([
  ['nothing is left to do', {}, []],
  ['a clip is still at work', { isAtWork: true }, ['Noch nicht fertig']],
  ['the last edit is saved, and a clip at work', { isAtWork: true, isEdited: true }, ['Noch nicht fertig']],
  ['the disk is full', { isEdited: true, fails: true }, ['Nicht gespeichert']],
])('a project is left: %s', async (_, { isAtWork, isEdited, fails }: Record<string, boolean>, asked) => {
  let state = 'as loaded'
  const saver = new ProjectSaver({
    getState: () => state,
    toTimeline: (text) => text as never,
    findPath: async () => '/p/Film',
    write: async () => (fails ? { success: false, error: 'voll' } : { success: true }) as never,
    tellFailure: () => {},
  })
  // The clean state has to be marked before the edit below; only then does "cut" differ from it
  // and make the saver dirty.
  saver.markClean(state)
  if (isEdited) state = 'cut'
  // This work ends only when it is aborted, so it is still going when the question comes up; the
  // stop at the end keeps it out of the next case.
  if (isAtWork)
    void workOn('search', ({ signal }) => new Promise((end) => signal.addEventListener('abort', end)))
  // As each question is declined, leaving is allowed exactly when none was asked.
  expect(await mayLeaveWork(saver)).toBe(asked.length === 0)
  expect(questions).toEqual(asked)
  stopLastingWork('search')
})
