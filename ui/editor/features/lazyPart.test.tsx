/*
 * Renders a lazy part whose first load fails, then shows it twice more.
 */
import { setTimeout } from 'node:timers/promises'
import { renderToReadableStream } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { lazyPart } from './lazyPart'

test('a part that could not be fetched is fetched again when it is shown anew, and only then', async () => {
  const load = vi.fn(async () => () => 'Sounds')
  load.mockRejectedValueOnce(new Error('away'))
  const Part = lazyPart(load)
  const shown = async () => new Response(await renderToReadableStream(<Part />, { onError() {} })).text()
  await expect(shown()).rejects.toThrow('away')
  // `lazyPart` puts a fresh component in place from a timer; without this wait, the next rendering
  // could still meet the failed one.
  await setTimeout(5)
  for (const _ of ['again', 'later']) expect(await shown()).toBe('Sounds')
  expect(load).toHaveBeenCalledTimes(2)
})
