/** The add-in's side of the lesson-prep assistant. */
import { existsSync } from 'node:fs'
import { pictureFiles } from '../assistant'
import { escapeText } from '../deck/drawing'
import type { Button, ButtonOptions } from '../state'
import type { Command } from './endpoint-client'
import type { MacAddin } from './mac-addin'

/**
 * These macros keep a reference to the one state object, so they change what is in it instead of
 * replacing it.
 */
export function assistantMacros({ state, post }: MacAddin): Record<string, Command> {
  return {
    PrepAssistantPermission: ([, isAllowed, hasButtons]) =>
      Object.assign(state.assistant, { isAllowed, hasButtons }),
    PrepAssistant_ShowBtns: ([expand]) => (state.assistant.hasButtons = Boolean(expand)),
    TextsOfSelectedShapes: ([action]) =>
      void post({ op: 'textsofselectedshapes', action: String(action), texts: state.selectedText ?? '' }),
    // The picture check comes before the push, so a missing file throws and leaves the slide's
    // text boxes as they were. Web addresses are not looked up.
    InsertTextbox([text]) {
      const html = htmlOf(JSON.parse(String(text)) as TreeNode)
      const missing = pictureFiles(html).find(path => !/^https?:/.test(path) && !existsSync(path))
      if (missing) throw new Error(`There is no picture at ${missing}.`)
      state.textBoxes.push({ slide: state.slide, html })
      void post({ op: 'inserttextbox', completed: true })
    },
  }
}

export function assistantButtons({ state, post, presentation }: MacAddin) {
  const { path: prespath, title: presname } = presentation
  return {
    assistant: () => post({ op: 'prepassistantwnd', prespath, presname }),
    'select-shape'({ shape }: ButtonOptions) {
      // Kept even when the buttons may not show, because TextsOfSelectedShapes answers from it
      // later. Selecting nothing clears it, and the answer is then an empty text.
      state.selectedText = shape?.text
      const { isAllowed, hasButtons } = state.assistant
      if (!isAllowed || !hasButtons) return
      if (!shape) return post({ op: 'prepassistantbtns', action: 'hide' })
      // Takes the text out, so that the message carries just the shape's edges.
      const { text: _text, ...edges } = shape
      return post({ op: 'prepassistantbtns', action: 'show', prespath, presname, ...edges })
    },
  } satisfies { [B in Button]?: unknown }
}

/** An element of a text box, or a text in it. */
interface TreeNode {
  /**
   * A node without a tag name is a text, and its textContent is what gets written. For an element
   * the children are written instead.
   */
  tagName?: string
  attributes: Record<string, string>
  style?: Record<string, string>
  children: TreeNode[]
  textContent: string
}

/**
 * Works from the outside in, calling itself for the children. Texts are escaped here, so the
 * result can be used as markup.
 */
function htmlOf({ tagName, attributes, style = {}, children, textContent }: TreeNode): string {
  if (!tagName) return escapeText(textContent)
  const declarations = Object.entries(style).map(([name, value]) => `${name}: ${value}`)
  // The style comes last and replaces an attribute of that name: a color of red and a left of 2px
  // become "color: red; left: 2px". Quotes are escaped as well, since they would end the value.
  const written = Object.entries({ ...attributes, style: declarations.join('; ') })
    .map(([name, value]) => ` ${name}="${escapeText(value).replaceAll('"', '&quot;')}"`)
    .join('')
  const name = tagName.toLowerCase()
  // An img element has no closing tag and no content in HTML, so its children are left out.
  return name === 'img' ? `<img${written}>` : `<${name}${written}>${children.map(htmlOf).join('')}</${name}>`
}
