/** What a dialog shows. Texts come from the client, names from the disk: they are set as text, never as markup. */
export interface DialogContent {
  title?: string
  message?: string
  detail?: string
  checkbox?: { label: string; checked: boolean }
  /** For dialogs about files: the entries of the folder that is open. */
  folder?: { path: string; entries: { name: string; folder: boolean }[] }
  /** The input's initial text. */
  name?: string
  buttons: string[]
  defaultButton: number
}

export interface DialogAnswer {
  /** A folder that was opened in the list; the dialog goes on. */
  entry?: string
  button?: number
  name: string
  checked: boolean
}

interface Node {
  textContent: string
  value: string
  checked: boolean
  onclick: () => void
  onkeydown: (event: { key: string }) => void
  append(...nodes: (Node | string)[]): void
  replaceChildren(...nodes: Node[]): void
  focus(): void
  select(): void
}
declare const window: { close(): void }
declare const document: { title: string; body: Node; createElement(name: string): Node }

/** Runs in the dialog's page: shows the content and resolves with the user's next action. */
export function showDialog(content: DialogContent): Promise<DialogAnswer> {
  const make = (name: string, properties: object, ...children: (Node | string)[]): Node => {
    const node = Object.assign(document.createElement(name), properties)
    node.append(...children)
    return node
  }
  return new Promise(done => {
    const {
      title = '',
      message = '',
      detail = '',
      checkbox,
      folder,
      name = '',
      buttons,
      defaultButton,
    } = content
    document.title = title
    const input = make('input', { type: 'text', value: name, ariaLabel: folder?.path ?? '' })
    const tick = make('input', { type: 'checkbox', checked: checkbox?.checked ?? false })
    const answer = (what: { button?: number; entry?: string }) => {
      document.body.replaceChildren() // a second click would have no effect
      done({ ...what, name: input.value, checked: tick.checked })
    }
    // Without braces it would return false, which stops every other key.
    input.onkeydown = ({ key }) => {
      if (key === 'Enter') answer({ button: defaultButton })
    }

    // Closing cancels, whatever the buttons are.
    document.body.onkeydown = ({ key }) => {
      if (key === 'Escape') window.close()
    }

    const list = folder?.entries.map(entry =>
      make(
        'li',
        {},
        make('button', {
          className: 'entry',
          textContent: entry.folder ? `${entry.name}/` : entry.name,
          // The first click selects it, the second one opens it.
          onclick() {
            if (input.value !== entry.name) input.value = entry.name
            else answer(entry.folder ? { entry: entry.name } : { button: defaultButton })
          },
        }),
      ),
    )
    const choices = buttons.map((textContent, button) =>
      make('button', {
        textContent,
        className: button === defaultButton ? 'default' : '',
        onclick: () => answer({ button }),
      }),
    )
    document.body.replaceChildren(
      make('style', {
        textContent: `
          body { font: 14px/1.5 system-ui, sans-serif; margin: 0; height: 100vh; display: flex; flex-direction: column; gap: 12px; padding: 20px; box-sizing: border-box; color: #333 }
          h1 { font-size: 16px; margin: 0 } p { margin: 0; white-space: pre-wrap; flex: 1; overflow: auto }
          ul { list-style: none; margin: 0; padding: 0; flex: 1; overflow: auto; border: 1px solid #ccc; border-radius: 3px }
          input[type=text] { font: inherit; padding: 6px 8px; border: 1px solid #ccc; border-radius: 3px }
          footer { display: flex; justify-content: flex-end; gap: 8px }
          button { font: inherit; padding: 5px 16px; border: 1px solid #ccc; border-radius: 3px; background: #fff }
          .default { background: #5096f5; border-color: #5096f5; color: #fff }
          .entry { width: 100%; text-align: left; border: 0; border-radius: 0; padding: 3px 10px } .entry:hover, .entry:focus { background: #eef4fe; outline: 0 }`,
      }),
      make('h1', { textContent: folder ? folder.path : message }),
      ...(list ? [make('ul', {}, ...list), input] : [make('p', { textContent: detail })]),
      ...(checkbox ? [make('label', {}, tick, checkbox.label)] : []),
      make('footer', {}, ...choices),
    )
    if (folder) input.select()
    else choices[defaultButton]?.focus()
  })
}
