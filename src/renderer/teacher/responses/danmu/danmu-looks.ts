/*
 * Builds the DOM element for one danmu in one of three looks: outlined text, a rounded coloured
 * box, or a block with two skewed side faces. The exported function chooses a builder by mode;
 * each builder draws its colours at random, so equal texts can look different. All of them
 * assemble their nodes through one helper that sets inline styles.
 */
import { DanmuStyle } from '@/shared/service-constants'

type Style = Partial<CSSStyleDeclaration>

/**
 * `Math.random()` stays below 1, so the index stays in range: 0.5 with seven colours gives 3, the
 * fourth. The list must not be empty.
 */
const pick = <Item>(items: readonly Item[]) => items[Math.floor(Math.random() * items.length)]!
/**
 * Expects bare channels such as '220,4,4', which is why the palettes below are not all hex.
 */
const translucent = (rgb: string) => `rgba(${rgb},0.7)`

const textColours = ['#ff0000', '#ff6600', '#ff9f00', '#ffec00', '#33ff00', '#8c20ff', '#ff0089']
// prettier-ignore
const backgrounds = [
  '220,4,4', '235,0,113', '163,0,255', '255,61,0', '255,229,0', '0,92,230', '5,212,125', '17,34,192',
]
const cuboidColours = [
  { from: '235,0,113', to: '160,0,235', edge: '#A80C99' },
  { from: '163,0,255', to: '255,122,0', edge: '#AD3680' },
  { from: '255,61,0', to: '255,224,60', edge: '#D76F1E' },
  { from: '255,229,0', to: '0,101,242', edge: '#748773' },
  { from: '17,34,192', to: '0,255,255', edge: '#0E6AB7' },
]

/**
 * Equal height and line height centre the single line vertically, and the minimum width keeps a
 * short text at least square.
 */
const boxed: Style = {
  height: '51px',
  minWidth: '51px',
  color: '#fff',
  fontSize: '28px',
  fontWeight: '600',
  lineHeight: '51px',
  letterSpacing: '4px',
  textAlign: 'center',
}

function classic(text: string): HTMLElement {
  const style: Style = {
    padding: '0 15px',
    color: pick(textColours),
    fontSize: '36px',
    fontWeight: '600',
    // A white outline and a black shadow. A text stroke would eat into thin Chinese strokes.
    textShadow: '-1px 0 #fff, 1px 0 #fff, 0 -1px #fff, 0 1px #fff, 2px 0 1px #000',
  }
  return element(style, text)
}

function pureColour(text: string): HTMLElement {
  const style: Style = {
    ...boxed,
    padding: '0 20px',
    marginBottom: '5px',
    borderRadius: '28px / 50%',
    background: translucent(pick(backgrounds)),
    boxShadow: '0 1px 1px rgba(0,0,0,0.2)',
    ...([...text].length === 1 && { padding: '0', letterSpacing: '0' }),
  }
  return element(style, text)
}

/**
 * Strings are appended as text nodes, so a viewer's `<b>` shows up literally.
 */
function element(style: Style, ...children: (Node | string)[]): HTMLElement {
  const node = document.createElement('div')
  Object.assign(node.style, style)
  node.append(...children)
  return node
}

function cuboid(text: string): HTMLElement {
  const { from, to, edge } = pick(cuboidColours)
  const border = `1px solid ${edge}`
  const side: Style = { position: 'absolute', border, background: edge }
  // The only face in the normal flow, so the text's width sizes the whole block and the sides
  // follow by percentages.
  const front: Style = {
    ...boxed,
    padding: '0 12px',
    borderTop: border,
    borderLeft: border,
    background: `linear-gradient(to right, ${translucent(from)}, ${translucent(to)})`,
    fontFamily: '"PingFang SC", var(--font-family)',
  }
  // The skew turns about the centre: across 10px it raises the left edge and lowers the right one
  // by about 5px, which the 4px offset nearly evens out at the front.
  const right: Style = { top: '4px', left: '100%', width: '10px', height: '51px', transform: 'skewY(45deg)' }
  const bottom: Style = {
    top: '100%',
    left: '4px',
    width: 'calc(100% + 1px)',
    height: '10px',
    transform: 'skewX(45deg)',
  }
  // The side faces are positioned absolutely and take no space, so the margin reserves room for
  // them.
  return element(
    { position: 'relative', margin: '0 10px 12px 0' },
    element(front, text),
    element({ ...side, ...right, borderBottom: '0' }),
    element({ ...side, ...bottom }),
  )
}

/**
 * An entry added here also joins the random choice, which draws from all values.
 */
const looks: Record<number, (text: string) => HTMLElement> = {
  [DanmuStyle.CLASSICS]: classic,
  [DanmuStyle.PURE_COLOR]: pureColour,
  [DanmuStyle.COLORFUL]: cuboid,
}

/** The text is never parsed as markup. Any other mode picks a look at random for each danmu. */
export const danmuLook = (text: string, mode: number = DanmuStyle.CLASSICS): HTMLElement =>
  (looks[mode] ?? pick(Object.values(looks)))(text)
