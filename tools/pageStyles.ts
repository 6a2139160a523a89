// All style sheets of the app, so that a test meets the same ones alone as beside others.
import.meta.glob('../web-user/src/kit/**/*.css', { eager: true });
import.meta.glob(['../web-user/src/**/*.css', '!**/{kit,gallery}/**'], { eager: true });
