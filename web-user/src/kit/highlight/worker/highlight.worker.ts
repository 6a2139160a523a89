import { loadGrammar } from './grammar.ts';
import { createHighlightJobs } from './jobs.ts';

const { port1, port2 } = new MessageChannel();

const receive = createHighlightJobs({
  post: (message) => postMessage(message),
  loadGrammar,
  nextTask: () =>
    new Promise((resolve) => {
      port1.onmessage = () => resolve();
      port2.postMessage(null);
    }),
});

onmessage = ({ data }) => receive(data);
