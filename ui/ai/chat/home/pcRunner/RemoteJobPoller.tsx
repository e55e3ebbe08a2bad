/*
 * Waits for a job from the desk, mounts a hidden chat that carries it out, and clears the job when
 * that ends, which starts the waiting again. Holding a single job in state is what keeps requests
 * one after another.
 */
import { useEffect, useRef, useState } from 'react'
import { type ProjectHandoff, useAIChat } from '../../hook'
import { carryOut, chatOfJob } from './carryOut'
import { type DeskJob, nextJob } from './desk'

interface Home {
  onProjectHandoff: ProjectHandoff
}

function JobChat({ job, onEnd, ...home }: Home & { job: DeskJob; onEnd: () => void }) {
  // Fixed at mount, because carryOut later stores a chat under the same key.
  const [pinnedChatId] = useState(() => chatOfJob(job))
  const chat = useAIChat({ pinnedChatId, ...home, unseen: true })
  const latest = useRef(chat)
  // carryOut outlives many renders, so it reads the newest chat through this ref instead of the
  // one it began with.
  latest.current = chat
  const hasBegun = useRef(false)
  // biome-ignore lint/correctness/useExhaustiveDependencies: each request is carried out once
  useEffect(() => {
    if (hasBegun.current) return
    // A ref survives effects being run twice, as in React's strict mode.
    hasBegun.current = true
    void carryOut(job, () => latest.current).finally(onEnd)
  }, [])
  return null
}

/** Carries out what other devices ask for, one request after another; nobody sees this copy. */
export function RemoteJobPoller(home: Home) {
  const [job, setJob] = useState<DeskJob | null>(null)
  useEffect(() => {
    if (job) return
    const stop = new AbortController()
    void nextJob(stop.signal).then((next) => {
      // An answer that arrives after unmounting must not set state.
      if (!stop.signal.aborted) setJob(next)
    })
    return () => stop.abort()
  }, [job])
  return job && <JobChat key={job.id} job={job} {...home} onEnd={() => setJob(null)} />
}
