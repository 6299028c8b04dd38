import '../core/store/database';
