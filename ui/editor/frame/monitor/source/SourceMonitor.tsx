/*
 * Plays one medium apart from the timeline, with marks for the part to be used. SourceMonitor
 * looks the medium up by the state's sourceMediaId and mounts a view for it; that view owns a
 * single SourceTransport, which Picture ties to the media element and which the bar and the row
 * below read and drive. While mounted, the transport is also registered as the player that
 * commands act on. On leaving, playback is stopped and the playhead goes into the state, from
 * where the next opening starts.
 */
import { type ReactNode, useEffect, useLayoutEffect, useRef, useState } from 'react'
import { marksOf } from '@/common/editing'
import type { MediaItem, SourceMarks } from '@/common/project'
import { inWords } from '@/common/reasons'
import { endingAll } from '@/common/store'
import { mediaFrameRate } from '@/common/timeline'
import { setSourcePlayer } from '@/ui/editor/commands'
import { startMediaDrag } from '@/ui/editor/media'
import { mediaAddress, pictureDelayOf } from '@/ui/editor/preview'
import { useEditor, useEditorSelector } from '@/ui/editor/state'
import { EmptyState, Icon, PanelHeader, playAlone } from '@/ui/shell/kit'
import { exitPreviewFullscreen } from '../fullscreen'
import { useConformedSound } from './conformedSound'
import { SourceScrubBar } from './ScrubBar'
import { TransportRow } from './TransportRow'
import { SourceTransport } from './transport'

const DEFAULT_STILL_DURATION = 5

/**
 * Focus events bubble in React, so focus landing anywhere inside ends the fullscreen preview. As
 * the frame focuses itself on mounting, opening a medium does that too.
 */
function SourceMonitorFrame({ name, children }: { name?: string; children: ReactNode }) {
  const { dispatch } = useEditor()
  const frame = useRef<HTMLElement>(null)
  // Whoever opens a medium goes on with its keys.
  useEffect(() => frame.current?.focus({ preventScroll: true }), [])
  return (
    <section
      ref={frame}
      tabIndex={-1}
      aria-label="Quellmonitor"
      data-shortcut-scope="source"
      onFocus={exitPreviewFullscreen}
      className="@container relative flex aspect-video h-full min-w-65 max-w-1/2 shrink-[100] flex-col border-line border-l bg-surface-1 outline-none after:pointer-events-none after:absolute after:inset-0 after:ring-accent after:ring-inset focus-within:after:ring-1"
    >
      <PanelHeader
        title="Quelle"
        subtitle={name}
        onClose={() => dispatch({ type: 'SET_SOURCE_MEDIA', payload: { mediaId: null } })}
      />
      {children}
    </section>
  )
}

/** Why a film is silent here for now. */
function SoundNote({ status }: { status: MediaItem['conformStatus'] }) {
  // No status and 'done' show nothing. Whatever is neither of these nor 'conforming' is shown as a
  // failure with its reason.
  if (!status || status.status === 'done') return null
  return (
    <span className="absolute bottom-2 left-2 rounded bg-scrim px-2 py-0.5 text-[11px] text-text">
      {status.status === 'conforming'
        ? `Ton wird vorbereitet… ${Math.round(status.progress ?? 0)} %`
        : `Hier ohne Ton: ${inWords(status.error)}`}
    </span>
  )
}

function Picture({ item, transport }: { item: MediaItem; transport: SourceTransport }) {
  const proxyMode = useEditorSelector((state) => state.proxyMode)
  const address = mediaAddress(item, null, { proxyMode })
  // For a film the prepared sound plays in an audio element of its own beside the video; for an
  // audio medium it takes the place of the element's source.
  const sound = useConformedSound(item, address)
  // Shared by the video and the audio branch. Metadata loads again whenever the source changes,
  // for instance to a proxy, and place then tells the transport how much later the pictures of
  // this very file come and lets it put the element where it was.
  const player = {
    ref: transport.attach,
    src: address ?? undefined,
    preload: 'auto',
    onLoadedMetadata: () => transport.place(pictureDelayOf({ mediaItem: item }, address)),
    onEnded: transport.elementEnded,
  }
  if (!address) return <EmptyState icon="link_off" message="Keine Datei für dieses Medium" />
  if (item.type === 'video')
    return (
      <>
        <video {...player} playsInline className="size-full object-contain" />
        {sound.address && <audio ref={transport.attachSound} src={sound.address} preload="auto" />}
        {sound.isNeeded && <SoundNote status={item.conformStatus} />}
      </>
    )
  if (item.type === 'audio')
    return (
      <>
        <Icon name="graphic_eq" size={48} className="text-muted" />
        <audio {...player} src={sound.address ?? player.src} />
      </>
    )
  return <img src={address} alt={item.name} draggable={false} className="size-full object-contain" />
}

function SourceMonitorView({ item, marks, fps }: { item: MediaItem; marks: SourceMarks; fps: number }) {
  const { dispatch, getState, subscribe } = useEditor()
  // The effect below depends on the id and not on the item. Otherwise each updated item object
  // would run its clean-up and stop playback.
  const { id } = item
  // A still has no length of its own, and 0 counts as none; both get 5 seconds.
  const duration = item.duration && item.duration > 0 ? item.duration : DEFAULT_STILL_DURATION
  // Made once per mounted view, so the stored playhead counts only at the start. Later changes of
  // length or rate reach the transport through fit.
  const [transport] = useState(() => new SourceTransport({ duration, fps, initialTime: marks.playhead }))

  useEffect(() => transport.fit(duration, fps), [transport, duration, fps])
  // Who leaves the project has it saved right behind this.
  useLayoutEffect(() => {
    // The commands reach the transport from here on. The returned function is called as soon as
    // another medium is chosen and again at clean-up, so it has to bear a second call.
    const unregister = setSourcePlayer(transport)
    return endingAll(
      unregister,
      // A command that opens another medium must not move this one.
      subscribe(() => getState().sourceMediaId !== id && unregister()),
      transport.view.subscribe(() => transport.playing && playAlone(transport)),
      () => transport.stop(),
      () => dispatch({ type: 'SET_SOURCE_PLAYHEAD', payload: { mediaId: id, time: transport.getTime() } }),
    )
  }, [transport, id, dispatch, getState, subscribe])

  // Dragging takes the marked stretch along, with the medium's ends where a mark is missing: in at
  // 2, no out and a length of 10 gives 2 to 10.
  return (
    <SourceMonitorFrame name={item.name}>
      {/* biome-ignore lint/a11y/noStaticElementInteractions: the buttons below do the same by keyboard */}
      <div
        draggable
        title="Auf die Timeline ziehen"
        className="relative flex min-h-0 flex-1 items-center justify-center bg-black"
        onDragStart={(event) =>
          startMediaDrag(event, item, { from: marks.in ?? 0, to: marks.out ?? duration })
        }
      >
        <Picture item={item} transport={transport} />
      </div>
      <SourceScrubBar transport={transport} duration={duration} marks={marks} />
      <TransportRow transport={transport} duration={duration} marks={marks} />
    </SourceMonitorFrame>
  )
}

/** Shows one medium apart from the timeline, to choose which part of it goes there. */
export function SourceMonitor() {
  const id = useEditorSelector((state) => state.sourceMediaId)
  // Undefined once the medium is removed from the project while it is open; the frame then stays,
  // with a message and its close button.
  const item = useEditorSelector(({ media }) => media.find((candidate) => candidate.id === id))
  const sourceMarks = useEditorSelector((state) => state.sourceMarks)
  const filmFps = useEditorSelector((state) => state.fps || 30)
  // Its own pictures are stepped through, whatever the film's rate is.
  const fps = mediaFrameRate(item) ?? filmFps
  // The key gives every medium a fresh view. Without it the transport kept in useState would be
  // carried over from one medium to the next.
  if (item)
    return <SourceMonitorView key={item.id} item={item} marks={marksOf({ sourceMarks }, item)} fps={fps} />
  return (
    <SourceMonitorFrame>
      <EmptyState icon="movie" message="Medium nicht mehr im Projekt" className="m-auto" />
    </SourceMonitorFrame>
  )
}
