/*
 * Assembles the editor as a side effect of being imported; it exports nothing. The built-in
 * commands are registered first, then the editor is lent out through provideWorld, and the
 * features follow as one list. The feature objects are imported right away, while a feature such
 * as editorPanels holds only loaders for its components. A page that shows the editor therefore
 * imports this module by its path alone, as editor-window.dev.tsx does.
 */
import { provideWorld } from '@/making/world'
import { analysisFeature } from '@/ui/ai/analysis/feature'
import { chatFeature } from '@/ui/ai/chat/panel/feature'
import { clipToolsFeature } from '@/ui/ai/clipTools/feature'
import { editingBackendFeature } from '@/ui/ai/editing-backend/feature'
import { generateFeature } from '@/ui/ai/generate/feature'
import { runsFeature } from '@/ui/ai/runs/feature'
import { subtitlesFeature } from '@/ui/ai/subtitles/feature'
import { voicesFeature } from '@/ui/ai/voices/feature'
import { cloudFeature } from '@/ui/cloud/feature'
import { collaborationFeature } from '@/ui/collaboration/feature'
import { captionsFeature } from '@/ui/editor/captions/feature'
import { careFeature } from '@/ui/editor/care/feature'
import { colourFeature } from '@/ui/editor/colour/feature'
import { lentEditor, registerBuiltInCommands } from '@/ui/editor/commands'
import { compositionsFeature } from '@/ui/editor/compositions/feature'
import { curvesFeature } from '@/ui/editor/curves/feature'
import { registerFeatures, sidePanels } from '@/ui/editor/features'
import { flashesFeature } from '@/ui/editor/flashes/feature'
import { frameFeature } from '@/ui/editor/frame/feature'
import { importsFeature, libraryFeature, mediaSources } from '@/ui/editor/media/feature'
import { mixerFeature } from '@/ui/editor/mixer/feature'
import { multicamFeature } from '@/ui/editor/multicam/feature'
import { spaceFeature } from '@/ui/editor/space/feature'
import { toneFeature } from '@/ui/editor/tone/feature'
import { motionToolsFeature } from '@/ui/editor/tools/feature'
import { exportFeature } from '@/ui/export/feature'
import { graphicClipFeature } from '@/ui/graphics/clip/feature'
import { graphicEditorFeature } from '@/ui/graphics/editor/feature'
import { graphicImportFeature } from '@/ui/graphics/import/feature'
import { publishingFeature } from '@/ui/publishing/feature'
import { secondScreenFeature } from '@/ui/second-screen/feature'
import { editorPanels } from './editorPanels'

// Imports are evaluated before this line, so the modules of all features have already run when the
// first command is registered.
registerBuiltInCommands()
// The panels and media sources are added after the spread, so they win over entries of the same
// name in lentEditor. This call hands over the editor alone; messages, media, projects, films and
// the account come from lendPage in world.ts.
provideWorld({ editor: { ...lentEditor, panels: sidePanels, mediaSources } })

/** Everything that adds itself to the editor: one line each. Their heavy parts load when they are first shown. */
registerFeatures([
  frameFeature,
  editorPanels,
  captionsFeature,
  careFeature,
  exportFeature,
  publishingFeature,
  cloudFeature,
  chatFeature,
  runsFeature,
  editingBackendFeature,
  analysisFeature,
  voicesFeature,
  subtitlesFeature,
  clipToolsFeature,
  generateFeature,
  graphicClipFeature,
  graphicEditorFeature,
  graphicImportFeature,
  libraryFeature,
  importsFeature,
  curvesFeature,
  colourFeature,
  mixerFeature,
  secondScreenFeature,
  collaborationFeature,
  multicamFeature,
  compositionsFeature,
  toneFeature,
  motionToolsFeature,
  spaceFeature,
  flashesFeature,
])
