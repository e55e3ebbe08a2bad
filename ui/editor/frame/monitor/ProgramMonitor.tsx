/*
 * Frames the preview picture, which arrives as `children`, with a title bar, transport buttons, a
 * fullscreen button and a hint for the text tool. Whether fullscreen is active decides nearly all
 * of the styling, and several parts read it from the same hook. Most controls lie over the picture
 * and appear on hover or focus through the `group/monitor` class of the outer section, so they
 * have to stay inside it. Tools and selections in the editor state decide which of them are drawn
 * at all.
 */
import { lazy, type ReactNode, Suspense } from 'react'
import { findClip } from '@/common/project'
import { formatTimecode } from '@/common/time'
import { contributed } from '@/ui/editor/features'
import { useEditorSelector, usePlayheadContext, usePlayheadStatus, usePlayheadText } from '@/ui/editor/state'
import { cx, IconButton, useOneStop } from '@/ui/shell/kit'
import { CommandButton } from './CommandButton'
import { usePreviewFullscreen } from './fullscreen'
import { CompareMenu, PreviewZoomMenu, ScopesToggle } from './MonitorMenus'

/**
 * `lazy` expects a default export, so the named one is wrapped. The module is loaded when trimming
 * first shows it.
 */
const TrimFrames = lazy(async () => ({ default: (await import('./TrimFrames')).TrimFrames }))

/**
 * Hides by opacity alone, so the buttons can still be reached with the Tab key, and `focus-within`
 * then shows them.
 */
const ON_HOVER =
  'opacity-0 transition-opacity duration-150 group-hover/monitor:opacity-100 focus-within:opacity-100'

function MonitorTimecode({ fps }: { fps: number }) {
  // The hook fills the span through its ref, which is why the span has no children. Times below
  // zero are shown as zero.
  const text = usePlayheadText((time) => formatTimecode(Math.max(0, time), fps))
  return (
    <span
      ref={text}
      className="font-mono text-xs tabular-nums will-change-transform @max-3xs:hidden"
      data-testid="monitor-timecode"
    />
  )
}

function MonitorTitleBar() {
  const projectName = useEditorSelector((state) => state.projectName)
  const hasSource = useEditorSelector((state) => Boolean(state.sourceMediaId))
  // `||` also replaces a rate of 0, which could not be turned into a timecode. The label drops
  // needless digits: 23.976023 is shown as 23.976, and 25 stays 25.
  const fps = useEditorSelector((state) => state.fps || 24)
  // In fullscreen the bar lies over the picture and lets the pointer through; only its buttons
  // take clicks.
  const { active } = usePreviewFullscreen()
  const bar = useOneStop()
  return (
    <div
      ref={bar}
      className={cx(
        'flex h-8 items-center gap-2 px-3',
        // Nothing lies on the picture unasked.
        active
          ? `pointer-events-none absolute inset-x-0 top-0 z-20 bg-surface/80 [&_button]:pointer-events-auto ${ON_HOVER}`
          : 'shrink-0 text-muted',
      )}
    >
      <span className="min-w-0 flex-1 truncate text-xs">
        {hasSource ? 'Programm' : 'Editor'} — {projectName || 'Projekt'}
      </span>
      <span className="whitespace-nowrap text-[11px] @max-sm:hidden">{Number(fps.toFixed(3))} FPS</span>
      <MonitorTimecode fps={fps} />
      <PreviewZoomMenu />
      <CompareMenu />
      {contributed('panels').some(({ key }) => key === 'scopes') && <ScopesToggle />}
    </div>
  )
}

function MonitorTransport() {
  const clock = usePlayheadContext()
  // Changes only icon and title. The command is the same in both states, so it has to toggle by
  // itself.
  const playing = usePlayheadStatus(({ playing }) => playing)
  const bar = useOneStop()
  // Also made invisible while something inside the monitor carries `data-hand-tool`. The forward
  // button runs no command: it moves the clock by 1 from where it stands at the click, say from
  // 12.5 to 13.5.
  return (
    <div
      ref={bar}
      className={`absolute bottom-3 left-1/2 z-20 flex -translate-x-1/2 gap-1 rounded-full bg-scrim p-1 group-has-[[data-hand-tool]]/monitor:invisible ${ON_HOVER}`}
    >
      <CommandButton icon="skip_previous" command="playback.start" title="Zum Anfang" className="text-text" />
      <CommandButton
        icon={playing ? 'pause' : 'play_arrow'}
        command="playback.play"
        title={playing ? 'Pause' : 'Abspielen'}
        className="text-text"
      />
      <IconButton
        icon="skip_next"
        title="Vorwärts springen"
        className="text-text"
        onClick={() => clock.seek(clock.getTime() + 1)}
      />
    </div>
  )
}

/** Leaves the timecode legible that stands in a corner. */
const useBottom = (corner: string) =>
  useEditorSelector((state) => state.showTimecodeOverlay && state.timecodeOverlayPosition === corner)
    ? 'bottom-10'
    : 'bottom-3'

function FullscreenButton() {
  const { active, toggle } = usePreviewFullscreen()
  // With the timecode overlay in the bottom right corner, the button moves up from `bottom-3` to
  // `bottom-10`.
  const bottom = useBottom('bottom-right')
  return (
    <div className={`absolute right-3 ${bottom} z-20 flex rounded-full bg-scrim ${ON_HOVER}`}>
      <IconButton
        icon={active ? 'fullscreen_exit' : 'fullscreen'}
        title={active ? 'Vollbild beenden (Esc)' : 'Vollbild'}
        aria-label={active ? 'Vollbild beenden' : 'Vollbild'}
        className="text-text"
        onClick={toggle}
      />
    </div>
  )
}

function ToolBadge() {
  // The hint is for the time before a text is begun; once one is being edited it goes away.
  const isText = useEditorSelector((state) => state.toolMode === 'text' && !state.textEditingClipId)
  const bottom = useBottom('bottom-left')
  // Comes after both hooks, because React needs the same hooks to run on each render.
  if (!isText) return null
  return (
    <p
      className={`pointer-events-none absolute ${bottom} left-3 z-20 rounded-full bg-accent px-3 py-1 text-on-accent text-xs`}
    >
      Textwerkzeug: ins Bild klicken, schreiben, mit Enter übernehmen · Esc beendet
    </p>
  )
}

export function ProgramMonitor({ children }: { children: ReactNode }) {
  const { active } = usePreviewFullscreen()
  const isTrimming = useEditorSelector((state) => state.trimMonitor !== null)
  // The picture belongs to the tool then, down to its edge; and a title mostly stands where the buttons would be.
  const isToolInUse = useEditorSelector(
    (state) => state.toolMode === 'text' || Boolean(state.textEditingClipId ?? state.cropEditingClipId),
  )
  // A selected text clip hides the transport in the normal view only; in fullscreen just a tool in
  // use does.
  const isTextSelected = useEditorSelector(
    ({ tracks, selectedClipId }) => findClip(tracks, selectedClipId)?.clip.type === 'text',
  )
  // Both views use the same elements and differ in classes, so React keeps `children` mounted when
  // fullscreen is toggled. In fullscreen the two wrappers are `contents` and make no boxes, which
  // places everything against the fixed section. Otherwise the picture is the largest 16:9 box
  // that fits: in an area of 800 × 400 the width is the smaller of 800 and 711, so 711 × 400.
  return (
    <section
      aria-label="Programmmonitor"
      className={
        active
          ? 'group/monitor fixed inset-0 z-[900] bg-black'
          : 'group/monitor @container flex size-full flex-col overflow-hidden bg-surface'
      }
    >
      <MonitorTitleBar />
      <div
        className={
          active
            ? 'contents'
            : '@container-size flex min-h-0 flex-1 items-center justify-center overflow-hidden p-1.5'
        }
      >
        <div
          className={
            active
              ? 'contents'
              : 'relative aspect-video max-h-full w-[min(100cqw,100cqh*16/9)] overflow-clip [overflow-clip-margin:7px]'
          }
        >
          {children}
          {isTrimming && (
            <Suspense>
              <TrimFrames />
            </Suspense>
          )}
          <ToolBadge />
          {!isToolInUse && (active || !isTextSelected) && <MonitorTransport />}
          <FullscreenButton />
        </div>
      </div>
    </section>
  )
}
