import EditorWindowPage from './editor-window.dev'
import './graphic-window.dev'

/** The graphic editor without the home page. */
export default function GraphicEditorPage() {
  return <EditorWindowPage name="Testgrafik" projectType="graphic" />
}
