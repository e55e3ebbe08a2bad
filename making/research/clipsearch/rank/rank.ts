/*
 * Orders the candidates of all slots, first by words and then, if there is a text model, by its
 * judgement. Entries are packed into as few questions as a simple pass allows, and those the batch
 * answer misses are asked about alone. Results are written into the entries themselves, which hold
 * a usable order from the start.
 */
import { unlessStopped } from '@/making/model'
import { prerank } from '../candidates'
import type { SearchDeps } from '../deps/types'
import { parseRank, parseRankBatch, type Ranked } from './answers'
import { insertBlock } from './lines'
import { principlesHead } from './principles'
import { rankBatchPrompt, rankBatchSchema, rankPrompt, rankSchema } from './prompts'
import type { RankEntry } from './types'

/** In tokens. A server loads its model anew for another size, so all questions keep to one. */
const TEXT_CTX = 24_576
const CTX_STEP = 8192
const FIXED_COST = 600
const LETTERS_OF_TOKEN = 3

/**
 * An estimate: the text at three letters a token, two tokens per candidate for the order and 80
 * for the rest. A block of 3000 letters with 20 candidates costs 1000 + 40 + 80 = 1120.
 */
const costOf = ({ id, slot, base }: RankEntry) =>
  Math.ceil(insertBlock(id, slot, base).length / LETTERS_OF_TOKEN) + 2 * base.length + 80

function textCtxFor(entries: readonly RankEntry[], extra = 0): number {
  // Sized for the dearest entry, not the sum, so that each fits into a question at least alone. A
  // need of 25,000 is rounded up to four steps, 32,768.
  const need = Math.max(0, ...entries.map(costOf)) + FIXED_COST + extra
  return need <= TEXT_CTX ? TEXT_CTX : Math.ceil(need / CTX_STEP) * CTX_STEP
}

/** Entries that fit into one question each. */
function textBatches(entries: readonly RankEntry[], context: number, extra = 0): RankEntry[][] {
  const batches: RankEntry[][] = []
  let left = 0
  for (const entry of entries) {
    const cost = costOf(entry)
    // With 23,976 tokens free, costs of 10,000, 10,000 and 5000 make two batches, as 3976 are left
    // for the third.
    if (batches.length === 0 || cost > left) {
      batches.push([])
      left = context - FIXED_COST - extra
    }
    batches.at(-1)!.push(entry)
    left -= cost
  }
  return batches
}

function apply(entry: RankEntry, { named, why }: Ranked) {
  // Unnamed candidates follow in their earlier order, so none is lost.
  entry.ordered = [...named, ...entry.base.filter((one) => !named.includes(one))]
  entry.why = why
}

/** Has the text model order the candidates of all slots; without its answer the words decide. */
export async function textRankAll(entries: RankEntry[], deps: SearchDeps): Promise<void> {
  for (const entry of entries) {
    entry.base = prerank(entry.slot, entry.cands)
    entry.ordered = entry.base
    entry.why = ''
  }
  const { askText, line, principles } = deps
  if (!askText) return
  const work = entries.filter(({ cands }) => cands.length > 0)
  const head = principlesHead(principles)
  const extra = Math.ceil(head.length / LETTERS_OF_TOKEN)
  const numCtx = textCtxFor(work, extra)
  const ask = (prompt: string, format: unknown, what: string) =>
    line(() => {
      // Checked when the question's turn comes, as it may have waited in line.
      deps.signal?.throwIfAborted()
      return askText(head + prompt, { numCtx, format, signal: deps.signal })
    }).catch(unlessStopped(null, `[webClipSearch] ${what}:`))
  for (const batch of textBatches(work, numCtx, extra)) {
    const together =
      batch.length > 1 ? await ask(rankBatchPrompt(batch), rankBatchSchema(batch), 'text rank (batch)') : null
    const answers = together === null ? new Map<string, Ranked>() : parseRankBatch(together, batch)
    for (const entry of batch) {
      const known = answers.get(entry.id)
      if (known) {
        apply(entry, known)
        continue
      }
      const alone = await ask(rankPrompt(entry.slot, entry.base), rankSchema(entry.base), 'text rank')
      // If this question fails too, the order by words stays.
      if (alone !== null) apply(entry, parseRank(alone, entry.base))
    }
  }
}
