import { rmSync, writeFileSync } from 'node:fs'
import { attempt } from '@/common/basics'

/** A file that is there while our own work holds the card: others then compute on the processor. */
export function createBusyMarker(file: string) {
  let labels: string[] = []
  let since = ''
  const clear = () => {
    labels = []
    since = ''
    // No marker may stop a render.
    attempt(() => rmSync(file, { force: true }))
  }
  // One of an application that crashed says nothing true.
  clear()
  return {
    clear,
    set(label: string, isOn: boolean): string[] {
      const name = label || 'app'
      if (labels.includes(name) === isOn) return labels
      labels = isOn ? [...labels, name].sort() : labels.filter((other) => other !== name)
      if (labels.length === 0) {
        clear()
        return labels
      }
      since ||= new Date().toISOString()
      // Likewise.
      attempt(() => writeFileSync(file, JSON.stringify({ labels, pid: process.pid, since })))
      return labels
    },
  }
}
