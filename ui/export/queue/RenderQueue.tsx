import { useEffect, useState } from 'react'
import { hundredths, thousandths, withComma } from '@/common/basics'
import { withNestsOpen } from '@/common/editing'
import { isUnfinished } from '@/common/export'
import { exportedState } from '@/common/graphics'
import { canvasOf, computeTracksDuration, MAIN_COMPOSITION_ID } from '@/common/project'
import { askName } from '@/ui/editor/kit'
import { useEditor, useEditorSelector, useStoreSelector } from '@/ui/editor/state'
import {
  Button,
  ChoiceRow,
  cx,
  DialogFooter,
  FIELD_LABEL_CLASS,
  inputClass,
  Modal,
  NumberInput,
  SelectField,
  SmallButton,
  Toggle,
} from '@/ui/shell/kit'
import { hasCaptions } from '../captions'
import { captionModeOf, captionWishOf } from '../captions/modes'
import { Hints, soloInWords } from '../hints'
import { CustomModule } from './CustomModule'
import { FilmCard } from './FilmCard'
import { JobCard } from './JobCard'
import { addJob, endTyped, fitJobs, isSeenIn, type RenderQueueJob, renderJobs, startTyped } from './jobs'
import {
  builtInModulesFor,
  CUSTOM_MODULE_ID,
  DEFAULT_PRESET_ID,
  loadUserOutputModules,
  type OutputPreset,
  RENDER_PASS_OPTIONS,
  saveUserOutputModules,
} from './modules'
import { takeOrders, withoutOrders } from './orders'
import { runRenderQueue } from './start'
import { exportQueue } from './store'

/** Collects what is to be exported, and has it made while people go on editing. */
export function RenderQueue({ onClose }: { onClose: () => void }) {
  const { getState, dispatch, absorb, view } = useEditor()
  const { currentProjectPath: projectPath, projectId } = view.get()
  const jobs = useStoreSelector(renderJobs).filter(isSeenIn({ projectPath, projectId }))
  const queue = useStoreSelector(exportQueue)
  const [canvas] = useState(() => {
    const state = exportedState(getState())
    return { ...canvasOf(state), fps: state.fps || 30 }
  })
  useEffect(() => {
    takeOrders(getState(), { projectPath, projectId })
    fitJobs({ projectPath, projectId }, canvas)
  }, [getState, projectPath, projectId, canvas])
  const [{ compositions, durationOf }] = useState(() => {
    const { compositions, tracks, activeCompositionId } = getState()
    const others = compositions.filter(({ id }) => id !== activeCompositionId)
    const durationOf = (target: string) =>
      computeTracksDuration(others.find(({ id }) => id === target)?.tracks ?? tracks)
    return { compositions, durationOf }
  })
  const [own, setOwn] = useState(loadUserOutputModules)
  const [builtIn] = useState(() => builtInModulesFor(canvas, canvas.fps))
  const [presetId, setPresetId] = useState(DEFAULT_PRESET_ID)
  const [custom, setCustom] = useState(() => builtIn.find(({ id }) => id === CUSTOM_MODULE_ID)!)
  const [compositionId, setCompositionId] = useState('')
  const [hasRange, setHasRange] = useState(false)
  const duration = durationOf(compositionId)
  const [range, setRange] = useState({ start: 0, end: duration })
  const [passes, setPasses] = useState<RenderQueueJob['renderPasses']>(['beauty'])
  const [canHide] = useState(() => hasCaptions(withNestsOpen(getState()).tracks))
  const captions = captionWishOf(useEditorSelector((state) => state.captionExportMode))
  const showCaptions = (inPicture: boolean) =>
    dispatch({ type: 'SET_CAPTION_EXPORT_MODE', payload: captionModeOf({ ...captions, inPicture }) })
  const [importsResult, setImportsResult] = useState(false)
  const [opensFolder, setOpensFolder] = useState(false)

  const keep = (modules: OutputPreset[]) => {
    setOwn(modules)
    saveUserOutputModules(modules)
  }
  const saveCustom = async () => {
    const names = [...own, ...builtIn].map(({ label: name }) => ({ name }))
    const label = await askName({ title: 'Output Module', label: 'Output module name:' }, names)
    if (!label) return
    const saved = { ...custom, id: `user-${Date.now()}`, label }
    keep([...own, saved])
    setPresetId(saved.id)
  }
  const saved = own.find(({ id }) => id === presetId)
  const removeSaved = () => {
    keep(own.filter(({ id }) => id !== presetId))
    setPresetId(DEFAULT_PRESET_ID)
  }

  const add = () => {
    const isCustom = presetId === CUSTOM_MODULE_ID
    const label = `Custom (${custom.codec})`
    const isOpen = compositionId === ''
    const { activeCompositionId } = getState()
    const target = compositions.find(({ id }) => id === (isOpen ? activeCompositionId : compositionId))
    const name = target?.name || 'Composition'
    addJob({
      projectPath,
      projectId,
      canvas,
      preset: isCustom ? { ...custom, label } : [...own, ...builtIn].find(({ id }) => id === presetId)!,
      renderPasses: RENDER_PASS_OPTIONS.map(({ id }) => id).filter((id) => passes.includes(id)),
      // Another one may be open when it is rendered.
      compositionId: target?.id ?? null,
      compositionName: isOpen && activeCompositionId === MAIN_COMPOSITION_ID ? 'Current Timeline' : name,
      timeRange: hasRange ? range : null,
    })
  }
  const others = queue
    .filter(({ id }) => !jobs.some(({ films }) => films?.includes(id)))
    // What is under way stays in sight, however many films are done.
    .toSorted((a, b) => Number(isUnfinished(b)) - Number(isUnfinished(a)))
  const isWaiting = jobs.some(({ films, error }) => !films && !error)
  const start = () => {
    void runRenderQueue(getState(), { importsResult, opensFolder, projectPath, projectId })
    absorb(withoutOrders(jobs))
  }

  const sizes = ({ width, height, fps }: OutputPreset) => `${width}x${height} ${hundredths(fps)}fps`
  const options = [
    ...builtIn.map((preset) => ({
      value: preset.id,
      group: 'Built-in Presets',
      label: preset.id === CUSTOM_MODULE_ID ? preset.label : `${preset.label} (${sizes(preset)})`,
    })),
    ...own.map(({ id, label, width, height }) => ({
      value: id,
      group: 'Saved Output Modules',
      label: `${label} (${width}x${height})`,
    })),
  ]
  return (
    <Modal
      size="xl"
      title="Render Queue"
      icon="export"
      onClose={onClose}
      footer={
        <DialogFooter justify="between">
          <Button variant="ghost" size="md" onClick={onClose}>
            Abbrechen
          </Button>
          <Button size="md" disabled={!isWaiting} onClick={start}>
            Start Render
          </Button>
        </DialogFooter>
      }
    >
      <Hints of={[soloInWords(getState())]} />
      {compositions.length > 0 && (
        <ChoiceRow
          label="Target Composition"
          fullWidth
          value={compositionId}
          options={[
            { value: '', label: 'Aktuelle Timeline' },
            ...compositions.map(({ id, name }) => ({ value: id, label: name || id })),
          ]}
          onChange={(value) => {
            setCompositionId(value)
            setRange({ start: 0, end: durationOf(value) })
          }}
        />
      )}
      <Toggle label="Custom time range" checked={hasRange} onChange={setHasRange} />
      {hasRange && (
        <div className="flex items-center gap-3 text-muted text-xs">
          {(['start', 'end'] as const).map((side) => (
            <label key={side} className="flex items-center gap-2">
              {side === 'start' ? 'Start (s)' : 'End (s)'}
              <NumberInput
                min={0}
                max={duration}
                step={0.1}
                key={range[side]}
                defaultValue={thousandths(range[side])}
                onBlur={({ target }) => {
                  const typed = Number.parseFloat(target.value)
                  const time = side === 'start' ? startTyped(typed) : endTyped(typed, duration)
                  target.value = `${thousandths(time)}`
                  setRange({ ...range, [side]: time })
                }}
                className={cx(inputClass({ size: 'sm', fullWidth: false }), 'w-24')}
              />
            </label>
          ))}
          {withComma(range.end - range.start, 1)} s
        </div>
      )}
      <section>
        <h3 className={FIELD_LABEL_CLASS}>Render Passes</h3>
        <div className="grid grid-cols-3 gap-4">
          {RENDER_PASS_OPTIONS.map(({ id, label, description, isAlwaysOn }) => (
            <Toggle
              key={id}
              label={label}
              title={description}
              // Beside its own word, not beside that of the next column.
              className="flex-row-reverse justify-end!"
              checked={passes.includes(id)}
              disabled={isAlwaysOn}
              onChange={(isOn) => setPasses(isOn ? [...passes, id] : passes.filter((other) => other !== id))}
            />
          ))}
        </div>
        {passes.length > 1 && (
          <p className="text-[11px] text-muted">
            Each pass produces a separate output file per output module.
          </p>
        )}
      </section>
      {canHide && (
        <Toggle label="Untertitel fest im Bild" checked={captions.inPicture} onChange={showCaptions} />
      )}
      <div className="flex items-center gap-2">
        <SelectField
          aria-label="Preset"
          value={presetId}
          options={options}
          onChange={({ target }) => setPresetId(target.value)}
        />
        <Button className="shrink-0" onClick={add}>
          + Add
        </Button>
      </div>
      {presetId === CUSTOM_MODULE_ID && (
        <CustomModule custom={custom} onChange={setCustom} onSave={() => void saveCustom()} />
      )}
      {saved && (
        <p className="flex items-center justify-between text-muted text-xs">
          Saved module: {saved.label}
          <SmallButton variant="ghost" onClick={removeSaved}>
            Löschen
          </SmallButton>
        </p>
      )}
      {jobs.length + others.length === 0 ? (
        <p className="rounded-lg border border-line p-4 text-center text-muted text-xs">
          Keine Aufträge in der Warteschlange. Füge oben ein Ausgabe-Preset hinzu.
        </p>
      ) : (
        <ul className="flex flex-col gap-2">
          {jobs.map((job) => (
            <JobCard key={job.id} job={job} queue={queue} />
          ))}
          {others.map((film) => (
            <FilmCard key={film.id} film={film} />
          ))}
        </ul>
      )}
      <section>
        <h3 className={FIELD_LABEL_CLASS}>Post-Render Actions</h3>
        <Toggle label="Import result to project" checked={importsResult} onChange={setImportsResult} />
        <Toggle label="Open containing folder" checked={opensFolder} onChange={setOpensFolder} />
      </section>
    </Modal>
  )
}
