import { createLane } from '@/making/generation'

const lanes = new Map<string, ReturnType<typeof createLane>>()

/** Of each film one thing is made at a time: the record that one keeps has what the one before has made. */
export function enterFilm(runId: string) {
  const lane = lanes.get(runId) ?? createLane()
  lanes.set(runId, lane)
  return lane.enter()
}
