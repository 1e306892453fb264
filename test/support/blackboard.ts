import type { ClientUnderTest } from './client'

/** The open blackboard, of a teacher or of a student who follows it. */
export function blackboardOf({ page, button }: ClientUnderTest) {
  const root = page.locator('.lesson-board')
  return {
    root,
    canvas: root.locator('canvas'),
    press: (name: string) => button(name, root).click(),
    shows: (pageNumber: string) => root.getByText(pageNumber, { exact: true }).waitFor(),
  }
}
