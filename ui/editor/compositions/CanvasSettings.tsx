/*
 * Lets the user set the film's aspect ratio and the colour, picture and blur behind the clips,
 * with a small preview. The dialog keeps no draft: each control changes the project at once, and
 * the stored settings, filled up with defaults, flow back into the controls and the preview. A
 * chosen picture takes a longer way, through the file dialog and the media import, before its URL
 * becomes the background.
 */
import { generateId } from '@/common/basics'
import { ASPECT_RATIOS } from '@/common/geometry'
import { type CanvasSettings as Canvas, defaultCanvasSettings } from '@/common/project'
import type { DialogProps } from '@/ui/editor/features'
import { ColorRow, changeFormat, StaticSection } from '@/ui/editor/kit'
import { importSources } from '@/ui/editor/media'
import { blurredGround } from '@/ui/editor/preview'
import { type EditorContextValue, useEditor, useEditorSelector } from '@/ui/editor/state'
import { ChoiceRow, IconButton, LabeledRow, Modal, NumberSlider } from '@/ui/shell/kit'
import { globalToast } from '@/ui/shell/toast'

/**
 * Extensions without a dot, as the file dialog's filter takes them. They only narrow that dialog;
 * the chosen path isn't compared with them again.
 */
const PICTURES = ['jpg', 'jpeg', 'png', 'gif', 'webp']
/** Of the format's picture in the dialog. */
const [MOST_WIDE, MOST_HIGH] = [340, 192]

/** The picture becomes one of the project's media: copies and archives take it along, and it can be found again. */
async function choosePicture(editor: EditorContextValue) {
  // Covers the dialog, the import and the change alike, since the button drops the promise and
  // nobody else would notice a failure.
  try {
    const [path] = await globalThis.desktopApi!.dialog.openFile({
      title: 'Hintergrundbild auswählen',
      filters: [{ name: 'Images', extensions: PICTURES }],
      properties: ['openFile'],
    })
    // Closing the dialog without a choice is no error, so it ends here without a message.
    if (!path) return
    // Made before the import because the import and the new setting both carry it, which marks
    // them as parts of one step.
    const partOf = generateId('ground')
    // A file whose facts can't be read is still imported, with size 0.
    const facts = await globalThis.desktopApi!.fs.stat(path)
    // Splits at both kinds of slash, so C:\Bilder\see.png and /home/see.png both give see.png.
    const name = path.split(/[\\/]/).at(-1)!
    const [item] = await importSources(
      [{ name, type: '', path, size: facts.success ? facts.size : 0 }],
      editor,
      { partOf },
    )
    // Without a URL there is nothing to show, so the old background stays.
    if (!item?.url) return
    editor.apply([{ type: 'SET_CANVAS_SETTINGS', payload: { backgroundImage: item.url } }], { partOf })
  } catch (error) {
    console.error('[CanvasSettings] Error selecting background image:', error)
    globalToast.error('Das Bild konnte nicht ausgewählt werden.')
  }
}

function Preview({ canvas }: { canvas: Canvas }) {
  const { aspectRatio, width, height, backgroundColor, backgroundImage, backgroundBlur } = canvas
  // The smaller ratio wins, so the whole format fits into the box. 1920 × 1080 is limited by its
  // width, 340 / 1920, and becomes 340 × 191; 1080 × 1920 is limited by its height, 192 / 1920,
  // and becomes 108 × 192. The blur gets the same scale, as it is given in pixels of the film.
  const scale = Math.min(MOST_WIDE / width, MOST_HIGH / height)
  return (
    <div
      className="relative mx-auto flex items-center justify-center overflow-hidden rounded-lg border border-line"
      style={{ background: backgroundColor, width: width * scale, height: height * scale }}
    >
      {backgroundImage && (
        <img
          src={backgroundImage}
          alt=""
          className="absolute inset-0 size-full object-cover"
          style={blurredGround(backgroundBlur, scale)}
        />
      )}
      <span className="relative rounded bg-scrim px-2 py-0.5 text-xs">{aspectRatio}</span>
    </div>
  )
}

/** The film's format, and what shows behind the clips. */
export function CanvasSettings({ onClose }: DialogProps) {
  const editor = useEditor()
  const { dispatch } = editor
  const stored = useEditorSelector((state) => state.canvasSettings)
  // Stored values win over defaults, and nothing stored leaves the defaults alone. The row for the
  // resolution reads the stored settings instead, so it shows a dash rather than a default that
  // nobody set.
  const canvas: Canvas = { ...defaultCanvasSettings(), ...stored }
  // Sends just the field that changed. The aspect ratio doesn't go this way but through
  // changeFormat, which gets the whole editor.
  const change = (payload: Partial<Canvas>) => dispatch({ type: 'SET_CANVAS_SETTINGS', payload })
  const { backgroundImage, backgroundBlur } = canvas
  return (
    <Modal title="Canvas-Einstellungen" icon="settings" width={400} backdropCloses onClose={onClose}>
      <StaticSection title="Bildformat" icon="aspectRatio">
        <ChoiceRow
          label="Seitenverhältnis"
          className="w-48"
          width="w-48"
          icon="crop"
          value={canvas.aspectRatio}
          placeholder={canvas.aspectRatio}
          options={ASPECT_RATIOS.map(({ id, name }) => ({
            value: id,
            label: `${id} · ${name}`,
            icon: 'crop',
          }))}
          onChange={(value) => changeFormat(editor, ASPECT_RATIOS.find(({ id }) => id === value)!)}
        />
        <LabeledRow label="Auflösung">
          <span className="text-xs tabular-nums">
            {stored?.width || '—'} × {stored?.height || '—'}
          </span>
        </LabeledRow>
      </StaticSection>
      <StaticSection title="Hintergrund" icon="palette">
        <ColorRow
          label="Farbe"
          color={canvas.backgroundColor}
          onChange={(backgroundColor) => change({ backgroundColor })}
        />
        <LabeledRow label="Bild">
          {backgroundImage && (
            <img src={backgroundImage} alt="Hintergrundbild" className="h-7 w-12 rounded object-cover" />
          )}
          <IconButton
            icon={backgroundImage ? 'folder' : 'image'}
            title={backgroundImage ? 'Anderes Bild wählen' : 'Bild auswählen'}
            onClick={() => void choosePicture(editor)}
          />
          {backgroundImage && (
            <IconButton
              icon="close"
              title="Bild entfernen"
              onClick={() => change({ backgroundImage: null })}
            />
          )}
        </LabeledRow>
        <NumberSlider
          label="Unschärfe"
          unit="px"
          max={50}
          value={backgroundBlur}
          disabled={!backgroundImage}
          onChange={(pixels) => change({ backgroundBlur: Math.round(pixels) })}
        />
      </StaticSection>
      <StaticSection title="Vorschau" icon="preview">
        <Preview canvas={canvas} />
      </StaticSection>
    </Modal>
  )
}
