/*
 * Lets the user judge what a run has made so far, and sends back either a release or a list of
 * what has to be made again. One marking object, made here, is shared by the item cards, the sheet
 * list, the lightbox and the buttons, so a mark set in one place shows in the others. The card
 * ends in one of four ways: answered, cancelled, lost because no run waits any longer, or open
 * with buttons. In the first three the marking is read-only.
 */
import { useEffect, useState } from 'react'
import { counted } from '@/common/basics'
import { type MessageOf, type ReviewAnswer, runIdOfMessage } from '@/making/chat/messages'
import { runRegistry } from '@/making/runs'
import { runSnapshots } from '@/ui/ai/runs'
import { Button } from '@/ui/shell/kit'
import { useKept, useStoreSelector } from '@/ui/shell/store'
import { CardFrame, Outcome } from '../cards/CardFrame'
import type { CardProps } from '../useChatActions'
import {
  approveAnswer,
  blankMarkIds,
  flagsFromMarks,
  type Marks,
  redoAnswer,
  reviewAnswerSummary,
} from './answers'
import { entryIndex, hasMedia, reviewEntries } from './entries'
import type { Marking } from './marking'
import { ReviewItemCard } from './ReviewItemCard'
import { ReviewLightbox } from './ReviewLightbox'
import { SheetList } from './SheetList'

/**
 * The base of a new mark. Note and time start as empty strings, so the inputs bound to them have a
 * value from the first render.
 */
const EMPTY = { note: '', time: '' }

/** What the user marks and deletes until the answer is sent. */
function useMarks({ id, answer }: MessageOf<'auto_review'>, readOnly: boolean): Marking {
  // The keys contain the message id, which keeps the drafts of different review cards apart.
  const [marks, setMarks] = useKept<Marks>(`${id} marks`, {})
  const [deleted, setDeleted] = useKept<readonly string[]>(`${id} deleted`, [])
  // Once an answer exists the draft is no longer shown: marks become empty, and the deletions are
  // those that were sent.
  return {
    marks: answer ? {} : marks,
    deleted: answer ? (answer.deleted ?? []) : deleted,
    readOnly,
    // Takes the entry for this id out of the record. If there was one, the rest remains and its
    // note is lost; if not, an empty mark is added.
    onToggle: (id) => setMarks(({ [id]: mark, ...others }) => (mark ? others : { ...others, [id]: EMPTY })),
    // Later spreads win, so a change of the time keeps the note, and an id without a mark gets a
    // complete one.
    onMark: (id, change) => setMarks((all) => ({ ...all, [id]: { ...EMPTY, ...all[id], ...change } })),
    // Works as a switch too: a second call for the same id restores the item.
    onDelete: (id) =>
      setDeleted((all) => (all.includes(id) ? all.filter((other) => other !== id) : [...all, id])),
  }
}

/** A click that was meant for what stood here before releases nothing. */
const ARMED_AFTER_MS = 2000
const INTERRUPTED =
  'Durch den Neustart der App unterbrochen — es wartet kein Lauf mehr auf diese Freigabe. Mit „weiter“ fortsetzen.'

function Buttons({ message, onReviewAnswer, marking }: CardProps<'auto_review'> & { marking: Marking }) {
  const [isArmed, setArmed] = useState(false)
  const [isSending, setSending] = useState(false)
  const [isAsked, setAsked] = useState(false)
  // The third argument of setTimeout is passed on to the callback, so this calls setArmed(true).
  // The empty dependency list starts the wait once per mount, so typing a note doesn't prolong it,
  // and the cleanup stops it when the buttons go away early.
  useEffect(() => {
    const timer = setTimeout(setArmed, ARMED_AFTER_MS, true)
    return () => clearTimeout(timer)
  }, [])
  const { marks, deleted } = marking
  const { items } = message.card
  // Marks on deleted items must neither be counted nor ask for a note, so the counts below look at
  // the kept items alone.
  const kept = items.filter(({ id }) => !deleted.includes(id))
  // A falsy result means that there is nothing to send for a remake: that button is disabled, and
  // releasing becomes the primary one.
  const redo = redoAnswer(marks, items, deleted)
  const canSend = isArmed && !isSending
  const written = flagsFromMarks(marks, kept).length
  // The call returns false when no run waits for the answer, which makes the buttons usable again.
  // True keeps them disabled, so that a second click can't send twice.
  const send = (answer: ReviewAnswer) => setSending(onReviewAnswer(message.id, answer))
  // Releasing drops the notes, so with notes written it takes two clicks: the first sets isAsked
  // and shows the warning, the second sends. With 0 notes one click is enough, even if the
  // question was asked before.
  return (
    <>
      {blankMarkIds(marks, kept).length > 0 && (
        <p className="text-warning text-xs">Bei jeder Markierung kurz notieren, was anders werden soll.</p>
      )}
      <div className="flex flex-wrap gap-2">
        <Button
          variant={redo ? 'primary' : 'secondary'}
          disabled={!canSend || !redo}
          onClick={() => redo && send(redo)}
        >{`Markierte neu machen (${written})`}</Button>
        <Button
          variant={redo ? 'secondary' : 'primary'}
          disabled={!canSend}
          onClick={() => (written > 0 && !isAsked ? setAsked(true) : send(approveAnswer(deleted)))}
        >
          {isAsked && written > 0 ? 'Trotzdem freigeben' : 'Freigeben'}
        </Button>
      </div>
      {isAsked && written > 0 && (
        <p role="alert" className="text-warning text-xs">
          {`${counted(written, 'Anmerkung', 'Anmerkungen')} von dir ${written === 1 ? 'gilt' : 'gelten'} dann nicht.`}
        </p>
      )}
    </>
  )
}

/** What a run has made so far: the user releases it, or says what has to be made again. */
export function ReviewCard(props: CardProps<'auto_review'>) {
  const { message } = props
  const { card, answer, cancelled = false } = message
  const { stage, round, title, intro, items } = card
  // The selector ignores the snapshots and asks the registry; the store is there to have the
  // question asked again when runs change.
  const hasRun = useStoreSelector(runSnapshots, () => runRegistry.hasJob(runIdOfMessage(message)))
  const isLost = !answer && !cancelled && !hasRun
  const marking = useMarks(message, Boolean(answer) || cancelled || isLost)
  // Null means that the lightbox is closed; 0 is a valid place, so the check below compares with
  // null.
  const [index, setIndex] = useState<number | null>(null)
  const entries = reviewEntries(items)
  // Without an item the lightbox opens at the first entry; the address picks one among several
  // entries of the same item.
  const view = (itemId?: string, address?: string) =>
    setIndex(itemId === undefined ? 0 : entryIndex(entries, itemId, address))
  // In the sheets stage, items with media move into the sheet list. Items without media stay in
  // the ordinary cards below, so that nothing is left out or shown twice.
  const sheets = stage === 'sheets' ? items.filter(hasMedia) : []
  return (
    <CardFrame
      icon="checklist"
      title={title || 'Zwischenstand prüfen'}
      aside={<span className="text-muted text-xs">{`Runde ${round}`}</span>}
    >
      {intro && <p className="whitespace-pre-wrap">{intro}</p>}
      {sheets.length > 0 && <SheetList items={sheets} answer={answer} marking={marking} onView={view} />}
      {items
        .filter((item) => !sheets.includes(item))
        .map((item) => (
          <ReviewItemCard
            key={item.id}
            item={item}
            marking={marking}
            flagged={answer?.flags.some(({ itemId }) => itemId === item.id) ?? false}
            onView={view}
          />
        ))}
      {answer ? (
        <Outcome icon={answer.approved ? 'check' : 'redo'}>{reviewAnswerSummary(answer, items)}</Outcome>
      ) : cancelled ? (
        <Outcome icon="cancel">Der Lauf wurde gestoppt, bevor freigegeben wurde.</Outcome>
      ) : isLost ? (
        <Outcome icon="history">{INTERRUPTED}</Outcome>
      ) : (
        <Buttons {...props} marking={marking} />
      )}
      {index !== null && (
        <ReviewLightbox
          entries={entries}
          index={index}
          onIndex={setIndex}
          onClose={() => setIndex(null)}
          items={items}
          marking={marking}
        />
      )}
    </CardFrame>
  )
}
