/** Which of the two big screens shows, and the project on its way to the editor. */
export interface PageState {
  view: 'dashboard' | 'editor'
  projectPath: string | null
  initialSidebarItem: string
  pendingOpen: string | null
}

export const firstPage: PageState = {
  view: 'dashboard',
  projectPath: null,
  initialSidebarItem: 'startseite',
  pendingOpen: null,
}

export const openEditor = (state: PageState, projectPath: string): PageState => {
  console.log('[App] Opening editor with projectPath:', projectPath)
  return { ...state, view: 'editor', projectPath, pendingOpen: null }
}

export const backToHome = (state: PageState, sidebarItem?: unknown): PageState => ({
  ...state,
  view: 'dashboard',
  projectPath: null,
  initialSidebarItem: typeof sidebarItem === 'string' && sidebarItem ? sidebarItem : state.initialSidebarItem,
})

/** One project gives way to another over the home page, so that the old editor is gone before the new one. */
export const requestOpen = (state: PageState, projectPath: string): PageState =>
  state.view === 'editor' && state.projectPath !== projectPath
    ? { ...backToHome(state), pendingOpen: projectPath }
    : openEditor(state, projectPath)
