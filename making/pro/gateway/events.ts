import { jsonOrNull } from '@/common/basics'
import type { ProStreamEvent } from './types'

function eventOf(lines: readonly string[]): ProStreamEvent | null {
  let event = ''
  const data: string[] = []
  for (const line of lines) {
    if (line.startsWith('event:')) event = line.slice(6).trim()
    else if (line.startsWith('data:')) data.push(line.slice(5).trim())
  }
  const text = data.join('\n')
  if (!event || !text) return null
  return { event, data: jsonOrNull<Record<string, unknown>>(text) ?? { raw: text } }
}

/** Reads events from text that arrives in pieces, cut anywhere. An event is whole with the empty line behind it. */
export function createEventReader(): (text: string) => ProStreamEvent[] {
  // In pieces: one line may hold megabytes.
  let begun: string[] = []
  let lines: string[] = []
  return (text) => {
    const events: ProStreamEvent[] = []
    const [first, ...others] = text.split('\n')
    begun.push(first!)
    for (const next of others) {
      // A proxy may write its own line breaks.
      const line = begun.join('').replace(/\r$/, '')
      begun = [next]
      if (line) {
        lines.push(line)
        continue
      }
      const event = eventOf(lines)
      lines = []
      if (event) events.push(event)
    }
    return events
  }
}
