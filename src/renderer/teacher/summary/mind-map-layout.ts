/*
 * Turns a tree of nodes into boxes, link paths and the bounds around them, ready to be drawn. The
 * root's branches are first divided between right and left, then each side is laid out as a tree
 * of its own around the same root and turned on its side. Box sizes must be known before the
 * layout runs, so the caller passes in a text measure; `createTextMeasure` builds one that
 * remembers its results.
 */
import type { MindMapNode } from '@/shared/records/ai'
import { flextree } from 'd3-flextree'

const mindMapLevelStyles = [
  { color: 'white', fontSize: 16, lineHeight: 22, outline: '#B5CCFC', outlineWidth: 2 },
  {
    background: 'rgb(61 123 255 / 10%)',
    color: '#3D7BFF',
    fontSize: 14,
    lineHeight: 20,
    outline: '#3D7BFF',
    outlineWidth: 1,
  },
  {
    background: 'transparent',
    color: '#2B2E35',
    fontSize: 14,
    lineHeight: 20,
    outline: '#3D7BFF',
    outlineWidth: 1,
  },
] as const
type LevelStyle = (typeof mindMapLevelStyles)[number] & {
  /** Level 1 has a gradient instead. */
  background?: string
}

const padding = { x: 20, y: 8 }
/**
 * Counted into each node's size for the layout, so middles of 36 high siblings are at least 46
 * apart.
 */
const siblingGap = 10
const levelGap = 50
/** How far a folded node's badge sticks out. */
const badgeReach = 25

export interface PlacedNode {
  id: string
  name: string
  style: LevelStyle
  /** The left edge and the middle; the root's left edge is at 0, 0. */
  x: number
  y: number
  width: number
  height: number
  /** Empty for the root. */
  side: '' | 'left' | 'right'
  /**
   * Stays true while the node is folded, although its children are then not placed.
   */
  hasChildren: boolean
  collapsed: boolean
  /** Shown while it is folded. */
  count: number
}

export interface PlacedMap {
  nodes: PlacedNode[]
  links: { id: string; path: string }[]
  bounds: { x: number; y: number; width: number; height: number }
}

/**
 * A node without children sums to 0 and so counts as one leaf. Folding is ignored here, which
 * keeps the sides stable.
 */
const leafCount = ({ children = [] }: MindMapNode): number =>
  children.reduce((sum, child) => sum + leafCount(child), 0) || 1

/** Fills the right side first. Folding moves no branch to the other side. */
function splitBranches(branches: MindMapNode[]): { right: MindMapNode[]; left: MindMapNode[] } {
  const total = branches.reduce((sum, branch) => sum + leafCount(branch), 0)
  let filled = 0
  const firstLeft = branches.findIndex(branch => {
    // A branch goes left once its middle lies beyond half of all leaves. With 2, 1 and 1 leaves,
    // the second gives 2 + 0.5 > 2, so it and all later ones go left.
    const isFull = filled > 0 && filled + leafCount(branch) / 2 > total / 2
    filled += leafCount(branch)
    return isFull
  })
  // No branch passed the half, as with a single one, so the left stays empty.
  const at = firstLeft < 0 ? branches.length : firstLeft
  return { right: branches.slice(0, at), left: branches.slice(at) }
}

export function getTreeGraphData(
  root: MindMapNode,
  folded: ReadonlySet<string>,
  textWidth: (text: string, fontSize: number) => number,
): PlacedMap {
  const isFolded = ({ id }: MindMapNode) => folded.has(String(id))
  // Levels beyond 3, and a missing level, fall back to the third style.
  const styleOf = ({ level = 0 }: MindMapNode): LevelStyle =>
    mindMapLevelStyles[level - 1] ?? mindMapLevelStyles[2]
  const widthOf = (node: MindMapNode) => textWidth(node.name, styleOf(node).fontSize) + 2 * padding.x
  const heightOf = (node: MindMapNode) => styleOf(node).lineHeight + 2 * padding.y

  const place = (node: MindMapNode, x: number, y: number, side: PlacedNode['side']): PlacedNode => ({
    id: String(node.id),
    name: node.name,
    style: styleOf(node),
    x,
    y,
    width: widthOf(node),
    height: heightOf(node),
    side,
    hasChildren: Boolean(node.children?.length),
    collapsed: isFolded(node),
    count: node.children_cnt ?? node.children?.length ?? 0,
  })

  const rootWidth = widthOf(root)
  const nodes = [place(root, 0, 0, '')]
  const links: PlacedMap['links'] = []
  const branches = splitBranches(root.children ?? [])

  for (const side of ['right', 'left'] as const) {
    const layout = flextree<MindMapNode>({
      // The root shows only this side's branches. Folded nodes count as leaves here, so the space
      // of their descendants is freed.
      children: node => (isFolded(node) ? [] : node === root ? branches[side] : node.children),
      // The layout takes breadth first, then depth. Since the map grows sideways, height is the
      // breadth, and width plus the gap is the depth.
      nodeSize: ({ data }) => [heightOf(data) + siblingGap, widthOf(data) + levelGap],
    })
    const tree = layout(layout.hierarchy(root))
    // The layout grows downwards from the root; the map grows to the side, and on the left it is mirrored.
    const across = (depth: number) => (side === 'right' ? depth : rootWidth - depth)
    // The root turns up in both trees but was placed before the loop, so it is skipped.
    for (const node of tree.descendants()) {
      const { data, parent } = node
      if (!parent) continue
      const y = node.x - tree.x
      // The edge that faces the root. With a root 50 wide, a first level node has depth 100: its
      // near edge is at 100 on the right and at -50 on the left.
      const near = across(node.y)
      nodes.push(place(data, side === 'right' ? near : near - widthOf(data), y, side))
      // The parent's far edge, where the link starts. For the root this is its right edge on one
      // side and 0 on the other.
      const from = across(parent.y + widthOf(parent.data))
      const middle = (from + near) / 2
      const fromY = parent.x - tree.x
      // A node has one parent, so the child's id identifies the link.
      links.push({
        id: String(data.id),
        path: `M${from} ${fromY}C${middle} ${fromY} ${middle} ${y} ${near} ${y}`,
      })
    }
  }
  return { nodes, links, bounds: boundsOf(nodes) }
}

function boundsOf(nodes: PlacedNode[]): PlacedMap['bounds'] {
  const reach = ({ collapsed, hasChildren }: PlacedNode) => (collapsed && hasChildren ? badgeReach : 0)
  // The badge sticks out on the side away from the root. `nodes` always holds the root, so the
  // minimum is finite.
  const left = Math.min(...nodes.map(node => node.x - (node.side === 'right' ? 0 : reach(node))))
  const right = Math.max(
    ...nodes.map(node => node.x + node.width + (node.side === 'right' ? reach(node) : 0)),
  )
  const top = Math.min(...nodes.map(({ y, height }) => y - height / 2))
  const bottom = Math.max(...nodes.map(({ y, height }) => y + height / 2))
  return { x: left, y: top, width: right - left, height: bottom - top }
}

/** Chinese characters are as wide as the font size; others are measured. */
export function createTextMeasure(fontFamily: string): (text: string, fontSize: number) => number {
  const context = document.createElement('canvas').getContext('2d')!
  // Kept for the life of the returned function and keyed by size and character, so a repeated
  // character is measured once.
  const widths = new Map<string, number>()

  function widthOf(character: string, fontSize: number): number {
    if (/[\u4e00-\u9fa5]/.test(character)) return fontSize
    const key = `${fontSize}${character}`
    let width = widths.get(key)
    if (width === undefined) {
      // The context is shared by all sizes, so the font must be set before each measurement.
      context.font = `${fontSize}px ${fontFamily}`
      widths.set(key, (width = context.measureText(character).width))
    }
    return width
  }
  // Spreading splits by code point, so a character outside the basic plane is measured whole.
  return (text, fontSize) => [...text].reduce((sum, character) => sum + widthOf(character, fontSize), 0)
}
