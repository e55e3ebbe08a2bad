import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import { AiToolSection } from './AiToolSection'
import type { AiJob } from './job'

const nothing = () => {}

test.each([
  ['the clip itself', 'A', true],
  ['a piece of it, once it was cut', 'A_b', true],
  ['another clip', 'B', false],
])('what works for a clip is shown and can be stopped beside %s', (_, clipId, isOwn) => {
  const job = { running: true, clipId: 'A', progress: 40, phase: 'Hört zu' } as AiJob
  const shown = renderToStaticMarkup(
    <AiToolSection
      {...{ job, clipId }}
      title="Übersetzung"
      icon="translate"
      hasResult={false}
      blockedReason={null}
      onStart={nothing}
      onDelete={nothing}
    />,
  )
  expect([shown.includes('Übersetzung stoppen'), shown.includes('Ein anderer Clip')]).toEqual([isOwn, !isOwn])
})
