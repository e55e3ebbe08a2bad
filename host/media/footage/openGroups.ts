import { lineReader, runProgram } from '@/host/ground/process'
import { resolveFfprobePath } from '../run/programs'

/** Some coders close a group now and then. */
const GROUPS = 4
/** Seconds of a film in which that many don't begin. */
const LOOKED_AT = 12

/**
 * Whether pictures are stored behind a keyframe that are shown before it. Browsers can't begin at one in H.264: players
 * and FFmpeg can.
 */
export async function hasOpenGroups(path: string): Promise<boolean> {
  const known = new AbortController()
  let [groups, key] = [0, 0]
  let isOpen = false
  const look = (line: string) => {
    const time = Number.parseFloat(line)
    if (line.includes('K')) {
      key = time
      groups++
    } else if (groups > 1 && time < key) isOpen = true
    if (isOpen || groups > GROUPS) known.abort()
  }
  const packets = ['-show_entries', 'packet=pts_time,flags', '-of', 'csv=p=0']
  const part = ['-select_streams', 'V:0', '-read_intervals', `%+${LOOKED_AT}`]
  await runProgram(resolveFfprobePath(), ['-v', 'quiet', ...part, ...packets, path], {
    signal: known.signal,
    onOutput: lineReader((line) => known.signal.aborted || look(line)),
  })
  return isOpen
}
