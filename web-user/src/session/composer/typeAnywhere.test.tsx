import { fireEvent, render } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { registerLiveComposer, type ComposerHandle } from './liveComposers.ts';
import { takeTypingAnywhere } from './typeAnywhere.ts';

it.each([
  { on: '<button>Chat</button>', key: 'a', isTaken: true },
  { on: '<button>Chat</button>', key: '1', isTaken: true },
  { on: '<button>Chat</button><i data-cu-dock>Request</i>', key: '1', isTaken: false },
  { on: '<button>Chat</button><i data-cu-dock>Request</i>', key: 'a', isTaken: true },
  { on: '<button>Chat</button>', key: ' ', isTaken: false },
  { on: '<button>Chat</button>', key: 'Enter', isTaken: false },
  { on: '<button>Chat</button>', key: 'c', ctrlKey: true, isTaken: false },
  { on: '<button>Chat</button><div role="menu">Menu</div>', key: 'a', isTaken: false },
  { on: '<button>Chat</button><dialog open>Question</dialog>', key: 'a', isTaken: false },
  { on: '<ul role="tree"><button>File</button></ul>', key: 'a', isTaken: false },
  { on: '<input />', key: 'a', isTaken: false },
])('gives what nobody else takes to the composer: $key on $on, $isTaken', (given) => {
  const { on, isTaken, ...press } = given;
  const focus = vi.fn();
  const handle: Partial<ComposerHandle> = { main: true, disabled: false, focusedAt: 1, focus };
  const removeComposer = registerLiveComposer(handle as ComposerHandle);
  const stop = takeTypingAnywhere();
  const { container } = render(<div dangerouslySetInnerHTML={{ __html: on }} />);
  fireEvent.keyDown(container.querySelector('button, input')!, press);
  expect(focus).toHaveBeenCalledTimes(isTaken ? 1 : 0);
  stop();
  removeComposer();
});
