import { finishEarlierRemovals } from './removal'

/** Deletions that can still be taken back; each ends when it is called. */
export const openDeletions = new Set<() => Promise<void>>()

/** Whoever looks into the trash wants to find there what was deleted a moment ago. */
export async function finishOpenDeletions(): Promise<void> {
  await finishEarlierRemovals()
  for (const finish of [...openDeletions]) await finish()
}

/** Tries once more without what was deleted a moment ago: until then it holds its name and its place. */
export async function pastDeletions<Answer extends { success: boolean }>(
  work: () => Promise<Answer>,
): Promise<Answer> {
  const answer = await work()
  if (answer.success || openDeletions.size === 0) return answer
  await finishOpenDeletions()
  return work()
}
