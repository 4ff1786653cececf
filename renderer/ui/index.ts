export { Banner } from './banner';
export { Button } from './button';
export { Dialog } from './dialog';
export { IconButton } from './icon-button';
export { Menu, MenuItem, MenuSeparator } from './menu';
export { RingSpinner } from './ring-spinner';
export { TextField } from './text-field';
export { Tooltip } from './tooltip';
export { useFocusReturn } from './use-focus-return';
