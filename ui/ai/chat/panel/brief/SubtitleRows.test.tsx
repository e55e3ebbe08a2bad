import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test, vi } from 'vitest'
import { buildCaptionClips } from '@/common/captions'
import { DEFAULT_AUTO_BRIEF } from '@/making/auto'
import { SubtitleStyleRows } from './SubtitleRows'

const choices = vi.hoisted(() => new Map<string, (value: string) => void>())
vi.mock('@/ui/shell/kit', async (original) => ({
  ...(await original<typeof import('@/ui/shell/kit')>()),
  ChoiceRow: ({ label, onChange }: { label: string; onChange: (value: string) => void }) => {
    choices.set(label, onChange)
    return null
  },
}))

test('captions stand where the form says, and look otherwise as in the footage that comes along', () => {
  let brief = DEFAULT_AUTO_BRIEF
  const onChange = (part: object) => void (brief = { ...brief, ...part })
  renderToStaticMarkup(<SubtitleStyleRows {...{ brief, onChange }} disabled={false} />)
  choices.get('Position')!('top')
  const [caption] = buildCaptionClips({
    lineResults: [{ lineId: 'a', text: 'Am Meer', durationS: 2 }],
    lineTimings: { a: { startS: 0 } },
    batchId: 'film',
    language: 'de',
    style: { at: { x: 0.5, y: 0.5 }, color: '#ffee00', ...brief.subtitleStyle },
  })
  const responsive = { anchorY: 'top', marginY: 12 }
  expect(caption!.props).toMatchObject({ color: '#ffee00', responsive })
})
