/*
 * Shows the conversation with the assistant beside the open project. Talk takes the session of the
 * project and redraws whenever its talk changes; the entries become rows, and a status other than
 * null means that work is going on. Requests, stopping, and applying or rejecting a plan all go
 * back to that same session, so the components here keep only the unsent text and the state of the
 * toggle.
 */
import { useEffect, useRef, useState } from 'react'
import type { OpenProject } from '@/common/editing'
import { BackendNotice } from '@/ui/ai/backends'
import { currentProject, useEditor } from '@/ui/editor/state'
import { cx, EmptyState, ErrorBanner, IconButton, Spinner, Toggle } from '@/ui/shell/kit'
import { Markdown } from '@/ui/shell/markdown'
import { useStoreSelector } from '@/ui/shell/store'
import { AGENT_REVIEW_KEY, readAgentReviewMode } from '../planMemory'
import { PlanCard } from './PlanCard'
import { type Entry, type Session, sessionOf } from './session'

/**
 * What the user wrote is shown as typed, line breaks included. Answers and notices, the kinds left
 * over at the end, are read as Markdown.
 */
function EntryRow({ entry, session }: { entry: Entry; session: Session }) {
  if (entry.kind === 'plan')
    return (
      <PlanCard entry={entry} onApply={() => session.apply(entry)} onReject={() => session.reject(entry)} />
    )
  if (entry.kind === 'error') return <ErrorBanner error={entry.text} />
  if (entry.kind === 'user')
    return <p className="ml-8 self-end whitespace-pre-wrap rounded-lg bg-accent/15 px-3 py-2">{entry.text}</p>
  return (
    <div className={cx(entry.kind === 'notice' && 'text-muted text-xs')}>
      <Markdown text={entry.text} />
    </div>
  )
}

function RequestField({ session, isBusy }: { session: Session; isBusy: boolean }) {
  const { undo, redo } = useEditor()
  const [text, setText] = useState('')
  const send = () => {
    const request = text.trim()
    // Enter also gets here while the assistant works, when no send button is shown, so the busy
    // state has to be checked here too. The text then stays in the field.
    if (!request || isBusy) return
    // Emptied before the request is sent, so a second Enter finds nothing to send.
    setText('')
    void session.send(request)
  }
  return (
    <div className="flex items-end gap-2 rounded-lg bg-text/5 p-2 focus-within:outline focus-within:outline-accent">
      <textarea
        aria-label="Auftrag an den Assistenten"
        placeholder="Was soll sich ändern?"
        rows={2}
        value={text}
        onChange={(event) => setText(event.target.value)}
        onKeyDown={(event) => {
          // With nothing written, undo means what the assistant did.
          if (!text && (event.ctrlKey || event.metaKey) && event.key.toLowerCase() === 'z') {
            event.preventDefault()
            // Tests the untrimmed text: after even one space, the keys undo typing as in any
            // field.
            return event.shiftKey ? redo() : undo()
          }
          // Shift+Enter makes a new line, and an Enter that confirms a composed character, as in
          // Japanese input, must not send.
          if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
          event.preventDefault()
          send()
        }}
        className="min-w-0 flex-1 resize-none bg-transparent text-[13px] outline-none placeholder:text-muted"
      />
      {isBusy ? (
        <IconButton icon="stop" title="Abbrechen" onClick={session.stop} />
      ) : (
        <IconButton icon="send" title="Senden" disabled={!text.trim()} onClick={send} />
      )}
    </div>
  )
}

function ReviewToggle() {
  // Passed as a function, so the stored setting is read once, when the toggle first appears.
  const [isOn, setOn] = useState(readAgentReviewMode)
  return (
    <Toggle
      label="Änderungen vorher prüfen"
      checked={isOn}
      className="text-muted text-xs"
      onChange={(next) => {
        // Stored as the text true or false, since localStorage holds only strings.
        localStorage.setItem(AGENT_REVIEW_KEY, String(next))
        setOn(next)
      }}
    />
  )
}

function Talk({ project }: { project: OpenProject }) {
  // Asked for on each drawing, so the conversation lasts only as long as sessionOf returns the
  // same session for a project.
  const session = sessionOf(project)
  const { entries, status } = useStoreSelector(session.talk, (talk) => talk)
  const end = useRef<HTMLDivElement>(null)
  // Has no dependency list and so runs after each drawing, which keeps the newest entry or the
  // status line in view.
  useEffect(() => {
    end.current?.scrollIntoView({ block: 'nearest' })
  })
  return (
    <div className="flex h-full flex-col">
      <BackendNotice />
      <div aria-live="polite" className="flex min-h-0 flex-1 flex-col gap-3 overflow-y-auto p-3 text-[13px]">
        {entries.length === 0 && (
          <EmptyState icon="sparkles" message="Sag, was sich am Projekt ändern soll.">
            <p className="mt-1 text-xs">Zum Beispiel „Teile den Clip bei 2 s“.</p>
          </EmptyState>
        )}
        {entries.map((entry, index) => (
          <EntryRow key={index} entry={entry} session={session} />
        ))}
        {status !== null && (
          <p className="flex items-center gap-2 text-muted text-xs">
            <Spinner inline size={14} />
            {status}
          </p>
        )}
        <div ref={end} />
      </div>
      <div className="flex flex-col gap-2 border-line border-t p-3">
        <RequestField session={session} isBusy={status !== null} />
        <ReviewToggle />
      </div>
    </div>
  )
}

/** Edits the open project by asking. */
export function AssistantPanel() {
  const project = useStoreSelector(currentProject, (open) => open)
  // Talk needs a project to find its session, so without one there is only this hint.
  if (!project) return <EmptyState icon="sparkles" message="Der Assistent braucht ein geöffnetes Projekt." />
  return <Talk project={project} />
}
