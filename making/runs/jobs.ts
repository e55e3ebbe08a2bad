import { createStore } from '@/common/store'
import { craftQuestionBroker } from './craft'
import type { RunJob, RunSnapshot, RunStatus } from './types'

const ENDED: ReadonlySet<RunStatus> = new Set(['done', 'error'])
export const isActiveRunStatus = (status: RunStatus): boolean => !ENDED.has(status)
/** People may ask something before they answer a card, or agree to its price. */
export const waitsForUser = ({ status }: Pick<RunJob, 'status'>): boolean =>
  status === 'waiting' || status === 'gate'

/** Whether somebody is asked, by a card or beside the work: what they want to know first is answered meanwhile. */
export const hearsUser = (run: Pick<RunJob, 'id' | 'status'>): boolean =>
  waitsForUser(run) || craftQuestionBroker.questionsFor(run.id).length > 0

/** The runs as screens see them. A change makes a new snapshot; without one it stays the same. */
export function createRunJobs() {
  const snapshot = createStore<RunSnapshot>({
    jobs: [],
    focus: { dashboardChatId: null, editorChatId: null },
    overlay: { editorExport: false },
    openRequest: null,
  })
  const setJobs = (change: (jobs: readonly RunJob[]) => readonly RunJob[]) =>
    snapshot.set((now) => {
      const jobs = change(now.jobs)
      return jobs === now.jobs ? now : { ...now, jobs }
    })
  return {
    snapshot,
    all: () => snapshot.get().jobs,
    find: (id?: string | null): RunJob | null => snapshot.get().jobs.find((job) => job.id === id) ?? null,
    add: (job: RunJob) => setJobs((jobs) => [...jobs, job]),
    patch: (id: string, fields: Partial<RunJob>) =>
      setJobs((jobs) => {
        const at = jobs.findIndex((job) => job.id === id)
        const job = jobs[at]
        const isNews = Object.entries(fields).some(([key, value]) => job?.[key as keyof RunJob] !== value)
        return job && isNews ? jobs.with(at, { ...job, ...fields }) : jobs
      }),
    remove: (isGone: (job: RunJob) => boolean) =>
      setJobs((jobs) => (jobs.some(isGone) ? jobs.filter((job) => !isGone(job)) : jobs)),
  }
}

export type RunJobs = ReturnType<typeof createRunJobs>
