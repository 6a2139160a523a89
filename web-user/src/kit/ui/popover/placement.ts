/** The margin that floating boxes keep to the edges of the window, in pixels. */
const VIEWPORT_MARGIN = 8;

export type Side = 'up' | 'down';
export type Align = 'start' | 'end';

/** In pixels of the viewport. */
export interface Edges {
  left: number;
  right: number;
  top: number;
  bottom: number;
}

export interface Size {
  width: number;
  height: number;
}

export interface SideChoice {
  side: Side;
  /** Set when the box doesn't fit and has to scroll. */
  maxHeight: number | undefined;
  /** What the side has to offer. */
  room: number;
}

export interface SideOptions {
  viewportHeight: number;
  anchor: Pick<Edges, 'top' | 'bottom'>;
  /** The box's natural height. */
  height: number;
  prefer?: Side;
  gap?: number;
  margin?: number;
  minHeight?: number;
}

/** Above or below: the preferred side if the box fits there, else the one that it fits, else the larger. */
export function choosePopoverSide({
  viewportHeight,
  anchor,
  height,
  prefer = 'up',
  gap = 8,
  margin = VIEWPORT_MARGIN,
  minHeight = 120,
}: SideOptions): SideChoice {
  const rooms = {
    up: anchor.top - gap - margin,
    down: viewportHeight - anchor.bottom - gap - margin,
  };
  const sides: Side[] = prefer === 'up' ? ['up', 'down'] : ['down', 'up'];
  const fitting = sides.find((side) => height <= rooms[side]);
  const side = fitting ?? (rooms.down > rooms.up ? 'down' : 'up');
  const room = rooms[side];

  const limit = Math.max(0, viewportHeight - 2 * margin);
  const maxHeight = fitting ? undefined : Math.min(Math.max(room, minHeight), limit);
  return { side, maxHeight, room };
}

export interface PopoverPlacement {
  left: number;
  top: number;
  maxHeight: number | undefined;
  side: Side;
}

export interface PopoverOptions {
  anchor: Edges;
  /** The box's natural size. */
  size: Size;
  viewport: Size;
  prefer?: Side;
  align?: Align;
  gap?: number;
}

/** Where a floating box goes beside its anchor. */
export function placePopover({
  anchor,
  size,
  viewport,
  prefer = 'down',
  align = 'start',
  gap = 6,
}: PopoverOptions): PopoverPlacement {
  const { side, maxHeight } = choosePopoverSide({
    viewportHeight: viewport.height,
    anchor,
    height: size.height,
    prefer,
    gap,
  });
  const height = maxHeight ?? size.height;
  const left = align === 'end' ? anchor.right - size.width : anchor.left;
  const top = side === 'down' ? anchor.bottom + gap : anchor.top - gap - height;
  return {
    left: insideViewport(left, size.width, viewport.width),
    top: Math.max(VIEWPORT_MARGIN, top),
    maxHeight,
    side,
  };
}

const MIDDLE_TOP = 56;

/** Where a floating box goes that has nothing to stand beside. */
export function placeInMiddle(size: Size, viewport: Size): PopoverPlacement {
  const room = viewport.height - MIDDLE_TOP - VIEWPORT_MARGIN;
  return {
    left: Math.max(VIEWPORT_MARGIN, (viewport.width - size.width) / 2),
    top: MIDDLE_TOP,
    maxHeight: size.height > room ? Math.max(room, 120) : undefined,
    side: 'down',
  };
}

/** Whether an element with these edges is drawn, and not wholly beside the window. */
export function isWithin({ left, right }: Edges, viewport: Size): boolean {
  return right > left && right > 0 && left < viewport.width;
}

const SUBMENU_GAP = 2;
/** What a menu keeps free around its items: the first item stands beside the submenu's entry. */
const MENU_PADDING = 4;

/** Where a submenu goes beside its entry: to the right, unless only the left has room for it. */
export function placeSubmenu(
  entry: Edges,
  size: Size,
  viewport: Size,
): Record<'left' | 'top', number> {
  const right = entry.right + SUBMENU_GAP;
  const hasRoom = right + size.width <= viewport.width - VIEWPORT_MARGIN;
  const left = hasRoom ? right : entry.left - SUBMENU_GAP - size.width;
  const lowest = viewport.height - VIEWPORT_MARGIN - size.height;
  return {
    left: insideViewport(left, size.width, viewport.width),
    top: Math.max(VIEWPORT_MARGIN, Math.min(entry.top - MENU_PADDING, lowest)),
  };
}

const SELECT_GAP = 6;
const SELECT_MIN_WIDTH = 200;
const SELECT_MIN_HEIGHT = 80;
const SELECT_MAX_HEIGHT = 300;

export interface SelectListPlacement {
  left: number;
  top: number;
  width: number;
  maxHeight: number;
  below: boolean;
}

/** Where the list of a select goes: as wide as its trigger, never taller than 300 pixels. */
export function placeSelectList(
  trigger: Edges,
  listHeight: number,
  viewport: Size,
): SelectListPlacement {
  const width = Math.min(
    Math.max(trigger.right - trigger.left, SELECT_MIN_WIDTH),
    viewport.width - 2 * VIEWPORT_MARGIN,
  );
  const wanted = Math.min(listHeight, SELECT_MAX_HEIGHT, viewport.height - 2 * VIEWPORT_MARGIN);
  const roomBelow = viewport.height - trigger.bottom - SELECT_GAP;
  const roomAbove = trigger.top - SELECT_GAP;
  const below = roomBelow >= wanted || roomBelow >= roomAbove;

  const room = (below ? roomBelow : roomAbove) - VIEWPORT_MARGIN;
  const maxHeight = Math.min(Math.max(room, SELECT_MIN_HEIGHT), SELECT_MAX_HEIGHT);
  const height = Math.min(wanted, maxHeight);
  return {
    left: insideViewport(trigger.left, width, viewport.width),
    top: below
      ? trigger.bottom + SELECT_GAP
      : Math.max(VIEWPORT_MARGIN, trigger.top - SELECT_GAP - height),
    width,
    maxHeight,
    below,
  };
}

function insideViewport(left: number, width: number, viewportWidth: number): number {
  return Math.max(VIEWPORT_MARGIN, Math.min(left, viewportWidth - width - VIEWPORT_MARGIN));
}
