import { IconButton, PlainButton, PopoverSurface, ProgressBar, Spinner, usePopover } from '@/ui/shell/kit'
import { cancelJob, type RunningJob, useRunningJobs } from './job'

const JobRow = ({ tool, title, phase, progress }: RunningJob) => (
  <li className="flex items-center gap-2">
    <div className="min-w-0 flex-1">
      <p className="flex items-baseline gap-2 text-xs">
        <span className="shrink-0 font-medium">{title}</span>
        <span className="min-w-0 truncate text-muted">{phase || 'Läuft'}…</span>
      </p>
      <ProgressBar value={progress > 0 ? progress / 100 : null} label={title} className="mt-1.5" />
    </div>
    <IconButton icon="stop" title={`${title} stoppen`} onClick={() => cancelJob(tool)} />
  </li>
)

function JobsMenu({ jobs }: { jobs: readonly RunningJob[] }) {
  const { popover, trigger } = usePopover({ estimatedHeight: 80 })
  const label = jobs.length === 1 ? `${jobs[0]!.title} läuft` : `${jobs.length} KI-Werkzeuge laufen`
  return (
    <>
      <PlainButton
        {...trigger}
        className="flex h-8 items-center gap-2 rounded-full px-3 text-muted text-xs hover:bg-text/8 hover:text-text"
      >
        <Spinner inline size={13} />
        {label}
      </PlainButton>
      <PopoverSurface popover={popover} width={320} label="KI-Werkzeuge" className="p-3">
        <ul className="flex flex-col gap-3">
          {jobs.map((job) => (
            <JobRow key={job.tool} {...job} />
          ))}
        </ul>
      </PopoverSurface>
    </>
  )
}

/** What works in the background for the clips, in one place. */
export function RunningJobs() {
  const jobs = useRunningJobs()
  return jobs.length > 0 && <JobsMenu jobs={jobs} />
}
