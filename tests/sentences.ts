import type { Page } from 'puppeteer-core'
import { expect } from 'vitest'
import type { TimelineClip } from '@/common/project'
import type { startCloud } from '@/platform/standins/cloud'
import { click } from './helpers'

export interface Sentence {
  german: string
  english: string
  /** Seconds in the recording. */
  from: number
  to: number
}

/** The service writes down what there is to hear. */
export async function writeDown(
  page: Page,
  outside: Awaited<ReturnType<typeof startCloud>>,
  heard: Sentence[],
  german: () => Promise<TimelineClip[]>,
) {
  // The words share the time of their sentence evenly: „Guten Tag“ from 2 to 4 gives „Guten“ 2000
  // to 3000 and „Tag.“ 3000 to 4000. The full stop marks where a sentence ends.
  const words = heard.flatMap(({ german: text, from, to }) => {
    const each = ((to - from) * 1000) / text.split(' ').length
    return `${text}.`.split(' ').map((word, i) => ({
      text: word,
      start: Math.round(from * 1000 + i * each),
      end: Math.round(from * 1000 + (i + 1) * each),
    }))
  })
  const json = { id: 'job-1', status: 'completed', language_code: 'de', words, utterances: null }
  // Queued before the click, so that it is there when the app asks for the result. With status 200
  // it is a regular answer, despite the name of the list.
  outside.refusals.push({ service: 'assemblyai', method: 'GET', status: 200, json })
  // There may be German clips already. A new one is told by its id, not by the count.
  const before = new Set((await german()).map(({ id }) => id))
  await click(page, 'button[title="Untertitel generieren"]')
  await click(page, '[role=menu] ::-p-text(Aus Sprache generieren)')
  await expect.poll(async () => (await german()).some(({ id }) => !before.has(id))).toBe(true)
}

/** The middle of a clip on the timeline, or another part of it, once that is in sight. */
export async function placeOnTimeline(
  page: Page,
  { id, start, duration }: TimelineClip,
  part = 0.5,
): Promise<[number, number]> {
  // Fifty pixels a second.
  await page.$eval(
    '[data-track-type=video]',
    (lane, left) => {
      // Brings the point 500 pixels from the left edge: 20 + 4 × 0.5 = 22 seconds lie at 1100, so
      // it scrolls to 600. Early clips give a negative number, which the browser takes as 0.
      lane.closest('.overflow-auto')!.scrollLeft = left
    },
    (start + duration * part) * 50 - 500,
  )
  const clip = (await page.waitForSelector(`[data-track-type] [data-clip-id="${id}"]`))!
  // Measured after the scrolling, which moves the clip in the window.
  const box = (await clip.boundingBox())!
  return [box.x + box.width * part, box.y + box.height / 2]
}
