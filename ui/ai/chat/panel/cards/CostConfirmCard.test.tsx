import { renderToStaticMarkup } from 'react-dom/server'
import { expect, test } from 'vitest'
import type { CardProps } from '../useChatActions'
import { CostConfirmCard } from './CostConfirmCard'

test.each([
  ['a question', { question: 'Soll „Wale“ weitergehen?' }, null, 'Durch den Neustart der App unterbrochen'],
  ['a price', { costUsd: 2 }, null, 'Durch den Neustart der App unterbrochen'],
  ['a question', { question: 'Soll „Wale“ weitergehen?' }, 'declined', 'Nein, es hat nichts begonnen.'],
  ['a price', { costUsd: 2 }, 'declined', 'Abgelehnt. Es wurde nichts erzeugt.'],
  // Of a film whose model is free.
  ['a price', { costs: [{ what: 'Geräusche', provider: 'Fox', usd: 0.24 }] }, 'approved', 'Geräusche (Fox)'],
])('after a restart %s (%j) with the answer %j says: %s', (_, estimate, decision, said) => {
  const message = { id: 'run:1', role: 'auto_gate', restored: true, estimate, decision }
  const props = { message } as unknown as CardProps<'auto_gate'>
  const card = renderToStaticMarkup(<CostConfirmCard {...props} />)
  expect(card).toContain(said)
  expect(card).not.toContain('<button')
})
